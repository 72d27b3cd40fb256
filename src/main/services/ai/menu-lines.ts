import { db } from '@main/db';
import type { NewOrderExtra, NewOrderLine } from '@shared/channels/orders';
import { products } from '@shared/db/schema';
import { plain } from '@shared/utils/search';
import { eq } from 'drizzle-orm';

import { readExtraGroups, readExtras } from '../menu/product-options';

/**
 * Returns the line with the current names and prices from ZarnFood's menu, because those from the AI model or an old
 * cart may be wrong.
 */
export function asOnTheMenu(line: NewOrderLine): NewOrderLine | undefined {
  const product = findProduct(line);
  if (!product) return undefined;
  const options = line.extras?.length ? optionsOf(product.id) : [];
  const withMenuPrice = (extra: NewOrderExtra): NewOrderExtra => {
    const meant = meantBy(extra.name, options);
    const { name, price } = meant.find((option) => option.price === extra.price) ?? meant.at(-1) ?? extra;
    return { ...extra, name, price };
  };
  return {
    ...line,
    productName: product.name,
    unitPrice: product.price,
    extras: line.extras?.map(withMenuPrice),
  };
}

export function soldOutOf(line: NewOrderLine): string[] {
  const product = findProduct(line);
  if (!product) return [];
  const hasNoChoice = missingChoices(line).some(({ options }) => options.length === 0);
  if (!product.available || hasNoChoice) return [product.name];
  if (!line.extras?.length) return [];
  const options = optionsOf(product.id);
  return line.extras
    .filter(({ name }) => {
      const meant = meantBy(name, options);
      return meant.length > 0 && !meant.some(({ available }) => available);
    })
    .map(({ name }) => `${product.name} com ${name}`);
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
  const product = findProduct(line);
  if (!product) return [];
  const { extras = [] } = line;
  return readExtraGroups(product.id).flatMap(({ name: group, required, minSelections, items }) => {
    const onSale = items.filter(({ available }) => available);
    const needed = Math.min(Math.max(minSelections, Number(required)), onSale.length || items.length);
    const options = items.map((item) => ({ ...item, group }));
    const count = extras.reduce((left, extra) => left - countChosen(extra, options), needed);
    return count > 0 ? [{ product: product.name, group, count, options: onSale }] : [];
  });
}

/** Counts how many of a group's options an extra chooses: "1/2 Calabresa e 1/2 Margherita" chooses two. */
function countChosen({ name: said, price, quantity }: NewOrderExtra, options: Option[]): number {
  if (meantBy(said, options).length > 0) return quantity;
  const words = wordsOf(said);
  const isNamed = ({ name }: Option) => wordsOf(name).every((word) => words.includes(word));
  // Such an extra has the AI model's price. If that is 0, it can't stand for an option that costs something.
  return options.filter((option) => isNamed(option) && (price > 0 || option.price === 0)).length;
}

const findProduct = ({ productId }: NewOrderLine) =>
  productId ? db.select().from(products).where(eq(products.id, productId)).get() : undefined;

interface Option {
  name: string;
  price: number;
  available: boolean;
  /** The option group's name. Empty for an extra that belongs to no group. */
  group: string;
  groupId?: number;
}

const optionsOf = (productId: number): Option[] => [
  ...readExtras(productId).map((extra) => ({ ...extra, group: '' })),
  ...readExtraGroups(productId).flatMap(({ name: group, items }) => items.map((item) => ({ ...item, group }))),
];

/**
 * Finds the option that the AI model means. The model may shorten "Grande (8 fatias)" to "Grande", or put the group's
 * name before it: "Tamanho grande". Returns several options only if they have the same name, and none if the model can
 * mean different ones.
 */
function meantBy(said: string, options: Option[]): Option[] {
  const exact = options.filter(({ name }) => isSameName(name, said));
  if (exact.length > 0) return exact;
  const words = wordsOf(said);
  const similar = options.filter(({ name, group }) => {
    const [ofName, ofGroup] = [wordsOf(name), wordsOf(group)];
    return (
      words.some((word) => ofName.includes(word)) &&
      words.every((word) => ofName.includes(word) || ofGroup.includes(word))
    );
  });
  return similar.every(({ name }) => isSameName(name, similar[0]!.name)) ? similar : [];
}

const isSameName = (one: string, other: string): boolean => plain(one.trim()) === plain(other.trim());

const wordsOf = (name: string): string[] => plain(name).match(/[a-z\d]+/g) ?? [];
