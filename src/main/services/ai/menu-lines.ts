import { db } from '@main/db';
import type { NewOrderLine } from '@shared/channels/orders';
import { extraGroupItems, productExtraGroups, productExtras, products } from '@shared/db/schema';
import { plain } from '@shared/utils/search';
import { eq } from 'drizzle-orm';

/**
 * Returns the line with the current names and prices from ZarnFood's menu, because those from the AI model or an old
 * cart may be wrong.
 */
export function asOnTheMenu(line: NewOrderLine): NewOrderLine | undefined {
  const product = findProduct(line);
  if (!product) return undefined;
  const options = line.extras?.length ? optionsOf(product.id) : [];
  const priceOf = ({ name, price }: Pick<Option, 'name' | 'price'>) => {
    const prices = options.filter((option) => isCalled(option, name)).map((option) => option.price);
    if (prices.includes(price)) return price;
    return prices.at(-1) ?? price;
  };
  return {
    ...line,
    productName: product.name,
    unitPrice: product.price,
    extras: line.extras?.map((extra) => ({ ...extra, price: priceOf(extra) })),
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
      const meant = options.filter((option) => isCalled(option, name));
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
}

function optionsOf(productId: number): Option[] {
  const { name, price, available } = extraGroupItems;
  const inGroups = db
    .select({ name, price, available })
    .from(extraGroupItems)
    .innerJoin(productExtraGroups, eq(productExtraGroups.id, extraGroupItems.groupId))
    .where(eq(productExtraGroups.productId, productId))
    .all();
  return [...db.select().from(productExtras).where(eq(productExtras.productId, productId)).all(), ...inGroups];
}

const isCalled = (option: Option, name: string): boolean => plain(option.name.trim()) === plain(name.trim());
