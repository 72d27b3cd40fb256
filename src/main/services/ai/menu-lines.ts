import type { NewOrderLine } from '@shared/channels/orders';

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

/**
 * Returns the line with the current names and prices from ZarnFood's menu, because those from the AI model or an old
 * cart may be wrong. Dishes and extras that are already in `ordered`, the customer's current order, keep that order's
 * prices.
 */
export function asOnTheMenu(line: NewOrderLine, ordered: NewOrderLine[] = []): NewOrderLine | undefined {
  const dish = findDish(line);
  if (!dish) return undefined;
  const before = ordered.filter(({ productId }) => productId === dish.id);
  const orderedExtras = before.flatMap((each) => findChosen(each, dish));
  const extras = findChosen(line, dish).map((extra) => {
    const { name, quantity } = extra;
    return { name, price: agreedPrice(extra, orderedExtras, dish), quantity };
  });
  return { ...line, productName: dish.name, unitPrice: before[0]?.unitPrice ?? dish.price, extras };
}

/** Returns the price at which an extra was ordered, even if the menu's price has changed since. */
function agreedPrice(extra: ChosenExtra, ordered: ChosenExtra[], dish: Dish): number {
  const nameOf = ({ name, options: [option] }: ChosenExtra) => option?.name ?? name;
  const name = nameOf(extra);
  const orderedAt = ordered.filter((each) => nameOf(each) === name).map(({ writtenPrice }) => writtenPrice);
  // A price that is still on the menu may be that of another group, which has the same option.
  const isOnMenu = (price: number) => dish.options.some((option) => option.name === name && option.price === price);
  return (
    [extra.writtenPrice, extra.price].find((price) => orderedAt.includes(price)) ??
    orderedAt.find((price) => !isOnMenu(price)) ??
    extra.price
  );
}

export function soldOutOf(line: NewOrderLine): string[] {
  const dish = findDish(line);
  if (!dish) return [];
  const missing = missingChoices(line);
  const hasNoChoice = missing.length > 0 && missing.every(({ options }) => options.length === 0);
  if (!dish.available || hasNoChoice) return [dish.name];
  return findChosen(line, dish)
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

/**
 * Finds the choices that the line lacks. Groups with a free option are left out, because the AI model asks for those
 * itself.
 */
export function missingChoices(line: NewOrderLine): MissingChoice[] {
  const dish = findDish(line);
  if (!dish) return [];
  const chosen = findChosen(line, dish);
  // If all free options have sold out, the dish can't be ordered, unless the customer wants it "sem salada".
  const hasWish = Boolean(line.notes) || chosen.some(({ options }) => options.length === 0);
  return findIncompleteGroups(dish, chosen)
    .filter(({ group }) => isPaid(group) || (isSoldOut(group) && !hasWish))
    .map(({ group: { name: group, items }, count }) => {
      const options = items.filter(({ available }) => available);
      return { product: dish.name, group, count, options };
    });
}
