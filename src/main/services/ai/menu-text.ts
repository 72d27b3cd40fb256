/*
 * Writes the dishes on sale as one plain text, sorted by category, with their groups and extras
 * below them. `menuText` reads each of the five tables once, groups the rows by the id of their
 * parent, and joins them in memory, so the number of queries doesn't grow with the menu. The
 * helpers return complete lines that end with a line break, or an empty string if there is nothing
 * to list.
 */
import { db } from '@main/db';
import { categories, extraGroupItems, productExtraGroups, productExtras, products } from '@shared/db/schema';
import { groupBy } from '@shared/utils/group-by';
import { and, asc, eq, ne } from 'drizzle-orm';

type Product = typeof products.$inferSelect;
type Group = typeof productExtraGroups.$inferSelect;
type Option = typeof extraGroupItems.$inferSelect;
type Extra = typeof productExtras.$inferSelect;

/**
 * Counts the three dots as well: a description of 100 characters is cut to 77 and "...".
 */
const LONGEST_DESCRIPTION = 80;
/** Shorter descriptions are left out: they hardly say more than the name. */
const SHORTEST_DESCRIPTION = 8;

/** The menu for the AI model. Keep it short: it is sent with every question, and each word costs money. */
export function menuText(): string {
  const onSale = db
    .select()
    .from(products)
    .where(and(eq(products.available, true), ne(products.productType, 'ingredient')))
    .orderBy(asc(products.id))
    .all();
  const byCategory = groupBy(onSale, ({ categoryId }) => categoryId);
  const groups = groupBy(
    db.select().from(productExtraGroups).orderBy(asc(productExtraGroups.id)).all(),
    ({ productId }) => productId,
  );
  // A group whose options have all sold out gets no entry here, and so `groupLine` leaves it out.
  const options = groupBy(
    db.select().from(extraGroupItems).where(eq(extraGroupItems.available, true)).orderBy(asc(extraGroupItems.id)).all(),
    ({ groupId }) => groupId,
  );
  const extras = groupBy(
    db.select().from(productExtras).where(eq(productExtras.available, true)).orderBy(asc(productExtras.id)).all(),
    ({ productId }) => productId,
  );

  let text = 'CARDÁPIO:\n';
  for (const { id, name } of db.select().from(categories).orderBy(asc(categories.sortOrder)).all()) {
    const inIt = byCategory.get(id);
    if (!inIt) continue;
    text += `\n[${name}]\n`;
    for (const product of inIt) {
      text += productLine(product);
      for (const group of groups.get(product.id) ?? []) text += groupLine(group, options.get(group.id));
      text += extrasLine(extras.get(product.id));
    }
  }
  return text;
}

/**
 * The number after "#" is the product's id, by which a reply's `productId` refers to the dish.
 */
const productLine = ({ id, name, price, description }: Product): string =>
  `${name} R$${price.toFixed(2)} #${id}${descriptionOf(name, description)}\n`;

/**
 * Lengths and names are compared without spaces and capitals: "x burger" adds nothing to "X Burger
 * Duplo" and is dropped.
 */
function descriptionOf(name: string, description: string | null): string {
  const bare = (text: string) => text.replace(/\s+/g, '').toLowerCase();
  if (!description || bare(description).length < SHORTEST_DESCRIPTION) return '';
  if (bare(name).includes(bare(description))) return '';
  const isLong = description.length > LONGEST_DESCRIPTION;
  return ` (${isLong ? `${description.slice(0, LONGEST_DESCRIPTION - 3)}...` : description})`;
}

/**
 * A required group with up to two choices begins with " ↳Sabor(obrig,máx2): ". Without flags there
 * are no brackets.
 */
function groupLine({ name, required, maxSelections }: Group, options: Option[] | undefined): string {
  if (!options) return '';
  const flags = [required && 'obrig', maxSelections > 1 && `máx${maxSelections}`].filter(Boolean).join(',');
  return ` ↳${name}${flags && `(${flags})`}: ${options.map(priced).join(', ')}\n`;
}

/**
 * `isGroupAndOption` expects this same word, "Adicionais", before extras without a group. Change
 * both together.
 */
function extrasLine(extras: Extra[] | undefined): string {
  if (!extras) return '';
  const names = extras.map((extra) => priced(extra) + (extra.maxQuantity > 1 ? ` x${extra.maxQuantity}` : ''));
  return ` ↳Adicionais: ${names.join(', ')}\n`;
}

/**
 * A free option has no price: "Cheddar +R$8.00", but just "Calabresa".
 */
const priced = ({ name, price }: { name: string; price: number }): string =>
  name + (price > 0 ? ` +R$${price.toFixed(2)}` : '');
