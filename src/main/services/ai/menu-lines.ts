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
    if (!isNeeded || chosenGroups.has(id) || items.length === 0) return [];
    // The AI model may have written the choice in other words or into the notes, or have left out "Sem borda". Then the
    // customer isn't asked again, unless they would get something for nothing.
    const freeOptions = items.filter(({ price }) => price === 0);
    const mayBeFreeOption =
      unknownExtras.length > 0 || notes || freeOptions.some(({ name }) => /^(sem|nenhuma?)\b/i.test(name.trim()));
    if (unknownExtras.some(({ price }) => price > 0) || (freeOptions.length > 0 && mayBeFreeOption)) return [];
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
  /** True if the customer must choose one of the group's options, as with sizes. */
  isChoice: boolean;
}

function optionsOf({ id, price }: Product): Option[] {
  const groups = readExtraGroups(id);
  const isRequired = ({ required, minSelections }: (typeof groups)[number]) => required || minSelections > 0;
  // If a dish costs nothing itself, customers have to choose something, even if staff haven't marked any group.
  const areAllChoices = price === 0 && !groups.some(isRequired);
  return [
    ...readExtras(id).map((extra) => ({ ...extra, group: '', isChoice: false })),
    ...groups.flatMap((group) => {
      const isChoice = areAllChoices || isRequired(group);
      return group.items.map((item) => ({ ...item, group: group.name, isChoice }));
    }),
  ];
}

/**
 * Finds the option that the AI model means. Returns several options only if they have the same name. The model may
 * shorten "Grande (8 fatias)" to "Grande". If it has set a price, that must be the option's. Otherwise, only a required
 * choice may have a short name: "catupiry" may be part of the dish, and not the "Borda de catupiry" that costs more.
 */
function meantBy({ name: said, price }: Pick<NewOrderExtra, 'name' | 'price'>, options: Option[]): Option[] {
  const exact = options.filter(({ name }) => isSameName(name, said));
  if (exact.length > 0) return exact;
  const similar = options.filter((option) => {
    if (price > 0 && price !== option.price) return false;
    const mayBeShort = price > 0 || option.isChoice;
    return hasSameWords(said, option.name) || (mayBeShort && isShortFor(said, option));
  });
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

/** Also true for "500 ml" and "500ml". */
const hasSameWords = (one: string, other: string): boolean =>
  wordsOf(one).length > 0 && wordsOf(one).join('') === wordsOf(other).join('');

/** Returns a name's words, without "de": "Borda catupiry" is "Borda de catupiry". */
const wordsOf = (name: string): string[] => (plain(name).match(/[a-z\d]+/g) ?? []).filter((word) => word !== 'de');
