import type { NewOrderLine } from '@shared/channels/orders';

import { findChosen, findDish, findIncompleteGroups, isPaid, type Option } from './chosen-options';
import { isSameName } from './option-names';

/**
 * Returns the line with the current names and prices from ZarnFood's menu, because those from the AI model or an old
 * cart may be wrong. Dishes and extras keep the prices at which they are in `ordered`, the customer's current order.
 */
export function asOnTheMenu(line: NewOrderLine, ordered: NewOrderLine[] = []): NewOrderLine | undefined {
  const dish = findDish(line);
  if (!dish) return undefined;
  const before = ordered.filter(({ productId }) => productId === dish.id);
  const orderedExtras = before.flatMap(({ extras = [] }) => extras);
  const extras = findChosen(line, dish).map(({ name, price, writtenPrice, quantity }) => {
    const orderedAt = orderedExtras.filter((extra) => extra.name === name).map((extra) => extra.price);
    const isFormerPrice = (former: number) =>
      !dish.options.some((option) => isSameName(option.name, name) && option.price === former);
    const agreed = [writtenPrice, price].find((each) => orderedAt.includes(each)) ?? orderedAt.find(isFormerPrice);
    return { name, price: agreed ?? price, quantity };
  });
  return { ...line, productName: dish.name, unitPrice: before[0]?.unitPrice ?? dish.price, extras };
}

export function soldOutOf(line: NewOrderLine): string[] {
  const dish = findDish(line);
  if (!dish) return [];
  const missing = missingChoices(line);
  const hasNoChoice = missing.length > 0 && missing.every(({ options }) => options.length === 0);
  if (!dish.available || hasNoChoice) return [dish.name];
  return findChosen(line, dish)
    .filter(({ options }) => options.length > 0 && !options.some(({ available }) => available))
    .map(({ name }) => `${dish.name} com ${name}`);
}

/** A choice that costs money and that an order line lacks, such as a pizza's size. */
export interface MissingChoice {
  product: string;
  group: string;
  /** How many more options must be chosen. */
  count: number;
  /** The options on sale. Empty if all have sold out. */
  options: Pick<Option, 'name' | 'price'>[];
}

/** Leaves out groups with a free option, because the AI model asks for those itself. */
export function missingChoices(line: NewOrderLine): MissingChoice[] {
  const dish = findDish(line);
  if (!dish) return [];
  return findIncompleteGroups(dish, findChosen(line, dish))
    .filter(({ group }) => isPaid(group))
    .map(({ group: { name: group, items }, count }) => {
      const options = items.filter(({ available }) => available);
      return { product: dish.name, group, count, options };
    });
}
