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
  const options = optionsOf(product);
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
  const options = optionsOf(product);
  return readExtraGroups(product.id).flatMap(({ id, name: group, minSelections }) => {
    const choices = options.filter(({ groupId, isRequired }) => groupId === id && isRequired);
    const onSale = choices.filter(({ available }) => available);
    const needed = Math.min(Math.max(minSelections, 1), onSale.length || choices.length);
    const count = needed - countChosen(line, choices, options);
    return count > 0 ? [{ product: product.name, group, count, options: onSale }] : [];
  });
}

/** Counts how many of the choices the line contains. `options` are all options of the dish. */
function countChosen({ extras = [], notes }: NewOrderLine, choices: Option[], options: Option[]): number {
  const counts = extras.map((extra) => {
    const meant = meantBy(extra.name, options);
    if (meant.length === 0) return countNamed(extra, choices);
    return meant.some((option) => choices.includes(option)) ? extra.quantity : 0;
  });
  // The AI model may write a free choice, such as "ao ponto", into the notes.
  return counts.reduce((sum, count) => sum + count, countNamed({ name: notes ?? '', price: 0 }, choices));
}

/**
 * Counts the choices that a text names: "1/2 Calabresa e 1/2 Margherita" names two. If the AI model has set no price for
 * this text, only free choices count. Otherwise, the customer would get the others for nothing.
 */
function countNamed({ name: said, price }: Pick<NewOrderExtra, 'name' | 'price'>, choices: Option[]): number {
  const words = wordsOf(said);
  const isNamed = ({ name }: Option) => wordsOf(name).every((word) => words.includes(word));
  return choices.filter((choice) => (price > 0 || choice.price === 0) && isNamed(choice)).length;
}

const findProduct = ({ productId }: NewOrderLine) =>
  productId ? db.select().from(products).where(eq(products.id, productId)).get() : undefined;

interface Option {
  name: string;
  price: number;
  available: boolean;
  /** The option group's id. Undefined for an extra that belongs to no group. */
  groupId?: number;
  isRequired: boolean;
  /** The names of the option's dish and group. The AI model may add them to the option's name: "Pizza grande". */
  context: string;
}

function optionsOf({ id, name: dish, price }: Product): Option[] {
  const extras = readExtras(id).map((extra) => ({ ...extra, isRequired: false, context: dish }));
  const inGroups = readExtraGroups(id).flatMap(({ name: group, required, minSelections, items }) => {
    // A dish that costs nothing itself gets its price from such a choice, also if staff haven't marked it as required.
    const isRequired = required || (minSelections > 0 && price === 0);
    return items.map((item) => ({ ...item, isRequired, context: `${dish} ${group}` }));
  });
  return [...extras, ...inGroups];
}

/**
 * Finds the option that the AI model means, which may shorten "Grande (8 fatias)" to "Grande". Returns several options
 * only if they have the same name, and none if the model can mean different ones.
 */
function meantBy(said: string, options: Option[]): Option[] {
  const exact = options.filter(({ name }) => isSameName(name, said));
  if (exact.length > 0) return exact;
  const words = wordsOf(said);
  const similar = options.filter(({ name, context }) => {
    const [ofName, ofContext] = [wordsOf(name), wordsOf(context)];
    // "Calabresa" alone is the pizza's own name, and not its option "Calabresa extra".
    const own = words.filter((word) => !ofContext.includes(word));
    return own.length > 0 && own.every((word) => ofName.includes(word));
  });
  // "Grande" is the pizza's size, which the customer must choose, and not "Coca grande".
  const required = similar.filter(({ isRequired }) => isRequired);
  const meant = required.length > 0 ? required : similar;
  return meant.every(({ name }) => isSameName(name, meant[0]!.name)) ? meant : [];
}

const isSameName = (one: string, other: string): boolean => plain(one.trim()) === plain(other.trim());

const wordsOf = (name: string): string[] => plain(name).match(/[a-z\d]+/g) ?? [];
