import type { ProductDetails } from '@shared/channels/menu';
import type { NewOrderExtra } from '@shared/channels/orders';

export type OptionGroup = ProductDetails['extraGroups'][number];

export interface Choices {
  /** The ids of each group's chosen options, in the order in which they were chosen. */
  options: Record<number, number[]>;
  /** How many of each loose extra, for one unit. */
  extras: Record<number, number>;
}

export const isFull = (group: OptionGroup, chosen: number[]): boolean =>
  group.maxSelections > 1 && chosen.length >= group.maxSelections;

/** Where only one can be chosen, another takes its place. */
export function toggleOption(group: OptionGroup, chosen: number[], id: number): number[] {
  if (chosen.includes(id)) return chosen.filter((other) => other !== id);
  if (group.maxSelections === 1) return [id];
  return isFull(group, chosen) ? chosen : [...chosen, id];
}

/** What must still be chosen before the product can be sold. */
export const missingChoices = ({ extraGroups }: ProductDetails, { options }: Choices): string[] =>
  extraGroups
    .filter(({ id, minSelections }) => (options[id]?.length ?? 0) < minSelections)
    .map(({ name, minSelections }) => `Selecione pelo menos ${minSelections} opção(ões) de "${name}"`);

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
