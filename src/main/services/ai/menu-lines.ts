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
  if (!product.available) return [product.name];
  if (!line.extras?.length) return [];
  const options = optionsOf(product.id);
  return line.extras
    .filter(({ name }) => {
      const meant = meantBy(name, options);
      return meant.length > 0 && !meant.some(({ available }) => available);
    })
    .map(({ name }) => `${product.name} com ${name}`);
}

const findProduct = ({ productId }: NewOrderLine) =>
  productId ? db.select().from(products).where(eq(products.id, productId)).get() : undefined;

interface Option {
  name: string;
  price: number;
  available: boolean;
  /** The option group's name. Empty for an extra that belongs to no group. */
  group: string;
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
