import { db } from '@main/db';
import { Refusal } from '@main/utils/errors';
import { products } from '@shared/db/schema';
import type { Product } from '@shared/types/records';
import { CHANGED } from '@shared/types/values';
import { and, asc, eq, ne, or, sql } from 'drizzle-orm';

import { notificationsService } from '../notification.service';
import { enqueueSync } from '../sync/sync-queue';
import { getDisplayExternalCode, linkCode, ownCode, parseExternalCode } from './external-code';
import { isOnTheMenu } from './on-the-menu';

/*
 * Marketplaces name what they sold by its code: two dishes of one code would take each other's stock. Ingredients carry
 * their suppliers' codes, and have no part in it.
 */

/** The dish that has a code. Those without one leave their numbers to whoever is given them. */
export function findOwner(code: string, productId = 0): Product | undefined {
  const { id, externalCode } = products;
  const hasIt = or(eq(externalCode, code), sql`instr(${externalCode}, ${`:${code}:`}) > 0`);
  return db
    .select()
    .from(products)
    .where(and(isOnTheMenu, ne(id, productId), hasIt))
    .get();
}

/** For a code that somebody types. A dish that only went by it outside, as its number, leaves it. */
export function claimCode(typed: string | null | undefined, product?: Product): void {
  const code = getDisplayExternalCode(typed ?? null);
  if (!code || (product && code === getDisplayExternalCode(product.externalCode))) return;
  const owner = findOwner(code, product?.id);
  if (!owner) return;
  if (code !== String(owner.id) || owner.externalCode === code)
    throw new Refusal(`O Código PDV ${code} já é de ${owner.name}. Cada produto precisa do seu.`);
  const externalCode = linkCode({ ...parseExternalCode(owner.externalCode), externalCode: '' });
  db.update(products).set({ externalCode }).where(eq(products.id, owner.id)).run();
  enqueueSync('product', owner.id, 'upsert', 'soon', CHANGED.code);
}

/** What marketplaces know a dish by: its own code or else its number. Undefined where another dish has that number for its code. */
export function codeOf({ id, externalCode }: Product): string | undefined {
  return ownCode(externalCode) ?? (findOwner(String(id), id) ? undefined : String(id));
}

/**
 * Menus from elsewhere bring the codes of a former till, which may have used one twice: the first dish keeps it, the
 * others go by their numbers from now on. Of two that are tied to one item, the second is a dish of its own.
 */
export function settleCodes(): void {
  // One that went by its number at a marketplace leaves it to whoever was given it for a code meanwhile.
  const goesByNumber = sql`instr(${products.externalCode}, ':' || ${products.id} || ':') > 0`;
  const dishes = db.select().from(products).where(isOnTheMenu).orderBy(goesByNumber, asc(products.id)).all();
  const owners = new Map<string, Product>();
  const items = new Set<string>();
  const settled: string[] = [];
  for (const dish of dishes) {
    const { itemId, productId } = parseExternalCode(dish.externalCode);
    const code = ownCode(dish.externalCode);
    const owner = code === undefined ? undefined : owners.get(code);
    const isTwin = itemId !== '' && items.has(itemId);
    items.add(itemId);
    if (code !== undefined && !owner) owners.set(code, dish);
    if (!owner && !isTwin) continue;
    const externalCode = itemId && !isTwin ? linkCode({ itemId, externalCode: '', productId }) : null;
    db.update(products).set({ externalCode }).where(eq(products.id, dish.id)).run();
    if (owner) settled.push(`O código ${code} ficou com ${owner.name}. Se precisar, dê outro código a ${dish.name}.`);
  }
  if (settled.length === 0) return;
  notificationsService.notifyOfMenu('Código PDV repetido', settled);
}
