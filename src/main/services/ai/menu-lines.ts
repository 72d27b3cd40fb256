import type { NewOrderExtra, NewOrderLine } from '@shared/channels/orders';

import {
  type ChosenExtra,
  type Dish,
  findChosen,
  findDish,
  findIncompleteGroups,
  isPaid,
  isSoldOut,
  type Option,
} from './chosen-options';
import { findByName } from './option-names';

/**
 * Returns the line with the current names and prices from ZarnFood's menu, because those from the AI model or an old
 * cart may be wrong. Dishes and extras that are already in `ordered`, the customer's current order, keep that order's
 * names and prices.
 */
export function asOnTheMenu(line: NewOrderLine, ordered: NewOrderLine[] = []): NewOrderLine | undefined {
  const dish = findDish(line);
  if (!dish) return undefined;
  const before = ordered.filter(({ productId }) => productId === dish.id);
  const orderedExtras = before.flatMap(({ extras = [] }) => extras);
  return {
    ...line,
    productName: dish.name,
    unitPrice: before[0]?.unitPrice ?? dish.price,
    extras: findChosen(line, dish).map((extra) => asOrdered(extra, orderedExtras, dish)),
  };
}

/** Returns the extra with the name and price that it has in the order, if it is there already. */
function asOrdered(extra: ChosenExtra, ordered: NewOrderExtra[], dish: Dish): NewOrderExtra {
  const { name, price, quantity, writtenPrice, options } = extra;
  const candidates = ordered.filter((each) => each.name === name || findByName(each.name, options).length > 0);
  // The ordered price may differ because the menu's has changed. If the menu still has the ordered price, that may be the
  // price of the same option in another group.
  const optionsOfThisName = findByName(options[0]?.name ?? '', dish.options);
  const isOnMenu = (each: NewOrderExtra) => optionsOfThisName.some((option) => option.price === each.price);
  const before =
    candidates.find((each) => each.price === writtenPrice) ??
    candidates.find((each) => each.price === price) ??
    candidates.find((each) => !isOnMenu(each));
  if (!before) return { name, price, quantity };
  // "Não" doesn't replace "Deseja ketchup?: Não", because it may be the answer to another question.
  const meantBefore = findByName(
    before.name,
    dish.options.filter((option) => option.price === price),
  );
  return { name: meantBefore.length === options.length ? before.name : name, price: before.price, quantity };
}

export function soldOutOf(line: NewOrderLine): string[] {
  const dish = findDish(line);
  if (!dish) return [];
  const chosen = findChosen(line, dish);
  const missing = missingOf(dish, chosen, line);
  const hasNoChoice = missing.length > 0 && missing.every(({ options }) => options.length === 0);
  if (!dish.available || hasNoChoice) return [dish.name];
  return chosen
    .filter(({ options }) => options.length > 0 && !options.some(({ available }) => available))
    .map(({ options }) => `${dish.name} com ${options[0]!.name}`);
}

/** A required choice that an order line lacks, such as a pizza's size. */
export interface MissingChoice {
  product: string;
  group: string;
  /** How many more options must be chosen. */
  count: number;
  /** The options on sale. Empty if all have sold out. */
  options: Pick<Option, 'name' | 'price'>[];
}

export function missingChoices(line: NewOrderLine): MissingChoice[] {
  const dish = findDish(line);
  return dish ? missingOf(dish, findChosen(line, dish), line) : [];
}

/**
 * Finds the choices that the line lacks. Leaves out groups with a free option, because the AI model asks for those itself.
 * But if all options of such a group have sold out, the dish can't be ordered, except with a wish such as "sem salada".
 */
function missingOf(dish: Dish, chosen: ChosenExtra[], { notes }: NewOrderLine): MissingChoice[] {
  const hasWish = Boolean(notes) || chosen.some(({ options }) => options.length === 0);
  return findIncompleteGroups(dish, chosen)
    .filter(({ group }) => isPaid(group) || (isSoldOut(group) && !hasWish))
    .map(({ group: { name: group, items }, count }) => ({
      product: dish.name,
      group,
      count,
      options: items.filter(({ available }) => available),
    }));
}
