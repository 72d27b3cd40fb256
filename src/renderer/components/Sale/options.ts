import type { ProductDetails } from '@shared/channels/menu';
import type { NewOrderExtra } from '@shared/channels/orders';

export type OptionGroup = ProductDetails['extraGroups'][number];

export interface Choices {
  /** The ids of the chosen options, by the id of their option group. */
  options: Record<number, number[]>;
  /** The quantity of each extra by its id, for one unit of the product. */
  extras: Record<number, number>;
}

export const isFull = (group: OptionGroup, chosen: number[]): boolean =>
  group.maxSelections > 1 && chosen.length >= group.maxSelections;

export function toggleOption(group: OptionGroup, chosen: number[], id: number): number[] {
  if (chosen.includes(id)) return chosen.filter((other) => other !== id);
  if (group.maxSelections === 1) return [id];
  return isFull(group, chosen) ? chosen : [...chosen, id];
}

/**
 * How many options are enough. A combo of 12 pieces may have only six kinds, and each can be chosen once. Then all kinds
 * that haven't sold out are enough. If all have sold out, they still count.
 */
export function enoughChoices({ minSelections, items }: OptionGroup): number {
  if (minSelections <= items.length) return minSelections;
  return items.filter(({ available }) => available).length || items.length;
}

/** Returns a message for each option group in which too few options are chosen. */
export const missingChoices = ({ extraGroups }: ProductDetails, { options }: Choices): string[] =>
  extraGroups
    .filter((group) => (options[group.id]?.length ?? 0) < enoughChoices(group))
    .map((group) => `Selecione pelo menos ${enoughChoices(group)} opção(ões) de "${group.name}"`);

export function chosenExtras(product: ProductDetails, choices: Choices): NewOrderExtra[] {
  const options = product.extraGroups.flatMap((group) =>
    (choices.options[group.id] ?? []).flatMap((id) => group.items.filter((item) => item.id === id)),
  );
  return [
    ...options.map(({ name, price }) => ({ name, price, quantity: 1 })),
    ...product.extras
      .map(({ id, name, price }) => ({ name, price, quantity: choices.extras[id] ?? 0 }))
      .filter(({ quantity }) => quantity > 0),
  ];
}
