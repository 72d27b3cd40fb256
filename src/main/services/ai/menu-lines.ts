import { db } from '@main/db';
import type { NewOrderExtra, NewOrderLine } from '@shared/channels/orders';
import { products } from '@shared/db/schema';
import { groupBy } from '@shared/utils/group-by';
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
  const options = optionsOf(product.id);
  // The halves of a pizza may be two groups with the same flavours. A chosen flavour counts for only one half, so those
  // that fit the fewest groups are counted first.
  const chosen = (line.extras ?? [])
    .flatMap((extra) => chosenBy(extra, options).map((same) => ({ same, left: extra.quantity })))
    .toSorted((one, other) => one.same.length - other.same.length);
  return readExtraGroups(product.id).flatMap(({ id, name, required, minSelections, items }) => {
    const onSale = items.filter(({ available }) => available);
    let count = Math.min(Math.max(minSelections, Number(required)), onSale.length || items.length);
    for (const choice of chosen.filter(({ same }) => same.some(({ groupId }) => groupId === id))) {
      const counted = Math.min(count, choice.left);
      count -= counted;
      choice.left -= counted;
    }
    return count > 0 ? [{ product: product.name, group: name, count, options: onSale }] : [];
  });
}

/** Returns the options that an extra chooses. Options with the same name are one choice. */
function chosenBy({ name: said, price }: NewOrderExtra, options: Option[]): Option[][] {
  const meant = meantBy(said, options);
  if (meant.length > 0) return [meant];
  // "1/2 Calabresa e 1/2 Margherita" chooses two options at the AI model's price. Without a price, it only chooses free
  // ones.
  const words = wordsOf(said);
  const named = options.filter((option) => {
    const ofName = wordsOf(option.name);
    return ofName.length > 0 && ofName.every((word) => words.includes(word)) && (price > 0 || option.price === 0);
  });
  return [...groupBy(named, ({ name }) => plain(name.trim())).values()];
}

/**
 * Adds required options of which only one is on sale, so that the customer isn't asked about them. `ordered` are the
 * lines of the customer's current order: a dish that was ordered with another option doesn't get this one.
 */
export function withOnlyOptions(line: NewOrderLine, ordered: NewOrderLine[]): NewOrderLine {
  const only = missingChoices(line).flatMap(({ options }) => (options.length === 1 ? options : []));
  if (only.length === 0) return line;
  const { productId, extras = [] } = line;
  const menu = optionsOf(productId!);
  // This extra may be the missing option under another name. The customer would pay for it twice.
  if (extras.some(({ name, price }) => price > 0 && meantBy(name, menu).length === 0)) return line;
  const before = ordered.filter((each) => each.productId === productId);
  const added = only.filter((option) =>
    before.every((each) => each.extras?.some(({ name }) => isSameName(name, option.name))),
  );
  return { ...line, extras: [...extras, ...added.map(({ name, price }) => ({ name, price, quantity: 1 }))] };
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
