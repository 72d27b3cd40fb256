import { db } from '@main/db';
import type { NewOrderExtra, NewOrderLine } from '@shared/channels/orders';
import { products } from '@shared/db/schema';
import type { Product } from '@shared/types/records';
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
  const options = line.extras?.length ? optionsOf(product) : [];
  const withMenuPrice = (extra: NewOrderExtra): NewOrderExtra => {
    const meant = meantBy(extra, options);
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
  const missing = missingChoices(line);
  const hasNoChoice = missing.length > 0 && missing.every(({ options }) => options.length === 0);
  if (!product.available || hasNoChoice) return [product.name];
  if (!line.extras?.length) return [];
  const options = optionsOf(product);
  return line.extras
    .filter((extra) => {
      const meant = meantBy(extra, options);
      return meant.length > 0 && !meant.some(({ available }) => available);
    })
    .map(({ name }) => `${product.name} com ${name}`);
}

/** A required choice that an order line lacks, such as a pizza's size. */
export interface MissingChoice {
  product: string;
  group: string;
  /** How many options must be chosen. */
  count: number;
  /** The options on sale. Empty if all have sold out. */
  options: Pick<Option, 'name' | 'price'>[];
}

export function missingChoices(line: NewOrderLine): MissingChoice[] {
  const product = findProduct(line);
  if (!product) return [];
  const { extras = [], notes } = line;
  const menu = optionsOf(product);
  const chosenGroups = new Set(extras.flatMap((extra) => meantBy(extra, menu)).map(({ groupId }) => groupId));
  const unknownExtras = extras.filter((extra) => meantBy(extra, menu).length === 0);
  const costsNothing = product.price === 0 && extras.every(({ price }) => price === 0);
  return readExtraGroups(product.id).flatMap(({ id, name: group, required, minSelections, items }) => {
    // A pizza that costs nothing without its size needs one, even if staff haven't marked the sizes as required.
    const isNeeded = required || (minSelections > 0 && costsNothing);
    // The AI model may have written the choice in other words, or into the notes. Nobody is asked then, unless the
    // customer would get something for nothing.
    const hasFreeOption = items.some(({ price }) => price === 0);
    const mayBeChosen = unknownExtras.some(({ price }) => price > 0 || hasFreeOption) || (hasFreeOption && notes);
    if (!isNeeded || chosenGroups.has(id) || mayBeChosen || items.length === 0) return [];
    const options = items.filter(({ available }) => available);
    return [{ product: product.name, group, count: Math.max(minSelections, 1), options }];
  });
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

const optionsOf = ({ id }: Pick<Product, 'id'>): Option[] => [
  ...readExtras(id).map((extra) => ({ ...extra, group: '' })),
  ...readExtraGroups(id).flatMap(({ name: group, items }) => items.map((item) => ({ ...item, group }))),
];

/**
 * Finds the option that the AI model means. The model may shorten "Grande (8 fatias)" to "Grande". Such a short name
 * only counts if it fits one option, and if the model has set no price or the option's price. Returns several options
 * only if they have the same name.
 */
function meantBy({ name: said, price }: Pick<NewOrderExtra, 'name' | 'price'>, options: Option[]): Option[] {
  const exact = options.filter(({ name }) => isSameName(name, said));
  if (exact.length > 0) return exact;
  const similar = options.filter((option) => isShortFor(said, option) && (price === 0 || price === option.price));
  return similar.every(({ name }) => isSameName(name, similar[0]!.name)) ? similar : [];
}

const isSameName = (one: string, other: string): boolean => plain(one.trim()) === plain(other.trim());

/** True if the option's name contains all words. The group's name may come first, as in "Tamanho: grande". */
function isShortFor(said: string, { name, group }: Option): boolean {
  const [words, ofName, ofGroup] = [said, name, group].map(wordsOf) as [string[], string[], string[]];
  const beginsWithGroup = ofGroup.every((word, place) => word === words[place]);
  const own = beginsWithGroup ? words.slice(ofGroup.length) : words;
  return own.length > 0 && own.every((word) => ofName.includes(word));
}

/** Returns a name's words, without "de" and the like: "Borda catupiry" is "Borda de catupiry". */
const wordsOf = (name: string): string[] =>
  (plain(name).match(/[a-z\d]+/g) ?? []).filter((word) => !['de', 'da', 'do', 'com'].includes(word));
