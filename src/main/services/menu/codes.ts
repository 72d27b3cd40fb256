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
 * The codes of dishes ("Código PDV"). A marketplace's order names each dish by its code, so no two dishes may have the
 * same one. Ingredients don't count, because their codes come from suppliers.
 */

/** Finds the dish that has this code. The dish with the id `productId` is left out. */
export function findOwner(code: string, productId = 0): Product | undefined {
  const { id, externalCode } = products;
  // For a dish that iFood has, the column holds the code between two ids from iFood, as in "a1b2:17:c3d4".
  const hasIt = or(eq(externalCode, code), sql`instr(${externalCode}, ${`:${code}:`}) > 0`);
  return db
    .select()
    .from(products)
    .where(and(isOnTheMenu, ne(id, productId), hasIt))
    .get();
}

export function claimCode(typed: string | null | undefined, product?: Product): void {
  const code = getDisplayExternalCode(typed ?? null);
  if (!code || (product && code === getDisplayExternalCode(product.externalCode))) return;
  const otherDish = findOwner(code, product?.id);
  if (!otherDish) return;
  const isAutomaticCode = code === String(otherDish.id) && otherDish.externalCode !== code;
  if (!isAutomaticCode)
    throw new Refusal(`O Código PDV ${code} já é de ${otherDish.name}. Cada produto precisa do seu.`);
  removeAutomaticCode(otherDish);
}

function removeAutomaticCode(dish: Product): void {
  const externalCode = linkCode({ ...parseExternalCode(dish.externalCode), externalCode: '' });
  db.update(products).set({ externalCode }).where(eq(products.id, dish.id)).run();
  enqueueSync('product', dish.id, 'upsert', 'soon', CHANGED.code);
}

/**
 * Returns the code that iFood gets for a dish: its own, or else its id. Undefined if another dish uses that id as its
 * code.
 */
export function codeOf({ id, externalCode }: Product): string | undefined {
  return ownCode(externalCode) ?? (findOwner(String(id), id) ? undefined : String(id));
}

/** Makes sure that no two dishes have the same code, as they may in an imported menu. */
export function makeCodesUnique(): void {
  const hasIdAsCode = sql`instr(${products.externalCode}, ':' || ${products.id} || ':') > 0`;
  const dishes = db.select().from(products).where(isOnTheMenu).orderBy(hasIdAsCode, asc(products.id)).all();
  const owners = new Map<string, Product>();
  const takenItems = new Set<string>();
  const settled: string[] = [];
  for (const dish of dishes) {
    const { itemId, productId } = parseExternalCode(dish.externalCode);
    const code = ownCode(dish.externalCode);
    const owner = code === undefined ? undefined : owners.get(code);
    const isItemTaken = itemId !== '' && takenItems.has(itemId);
    takenItems.add(itemId);
    if (code !== undefined && !owner) owners.set(code, dish);
    if (!owner && !isItemTaken) continue;
    const externalCode = itemId && !isItemTaken ? linkCode({ itemId, externalCode: '', productId }) : null;
    db.update(products).set({ externalCode }).where(eq(products.id, dish.id)).run();
    if (owner) settled.push(`O código ${code} ficou com ${owner.name}. Se precisar, dê outro código a ${dish.name}.`);
  }
  if (settled.length === 0) return;
  notificationsService.notifyOfMenu('Código PDV repetido', settled);
}
