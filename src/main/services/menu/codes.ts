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
 * The codes of dishes ("Código PDV"). A marketplace's order names each dish by its code. If two dishes had the same
 * code, the order would lower the stock of the wrong one. Ingredients are left out, because their codes are those of
 * their suppliers.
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

/**
 * Makes the code that staff have typed for `product` free to use. Throws if it is another dish's code. A dish without a
 * code is sent to iFood with its id as the code: if that is the typed code, the dish gets another one.
 */
export function claimCode(typed: string | null | undefined, product?: Product): void {
  const code = getDisplayExternalCode(typed ?? null);
  if (!code || (product && code === getDisplayExternalCode(product.externalCode))) return;
  const owner = findOwner(code, product?.id);
  if (!owner) return;
  // If dish 17 has no code, ZarnFood sends it to iFood with the code "17", and then stores "a1b2:17:c3d4" with iFood's
  // ids. If staff have typed the code "17" for it, the column holds just "17", and no other dish can get this code.
  if (code !== String(owner.id) || owner.externalCode === code)
    throw new Refusal(`O Código PDV ${code} já é de ${owner.name}. Cada produto precisa do seu.`);
  // Replaces the owner's code with the id of its item at iFood.
  const externalCode = linkCode({ ...parseExternalCode(owner.externalCode), externalCode: '' });
  db.update(products).set({ externalCode }).where(eq(products.id, owner.id)).run();
  enqueueSync('product', owner.id, 'upsert', 'soon', CHANGED.code);
}

/** The code to send for a dish: its own, or else its id. Undefined if another dish has that id as its code. */
export function codeOf({ id, externalCode }: Product): string | undefined {
  return ownCode(externalCode) ?? (findOwner(String(id), id) ? undefined : String(id));
}

/**
 * Makes sure that no two dishes have the same code, as they may in an imported menu. The first dish keeps the code, and
 * the others use their ids instead. If two dishes have the id of the same item at iFood, only the first one keeps it.
 */
export function makeCodesUnique(): void {
  // If two dishes have the same code, the first one in this list keeps it. Dishes that have their own id as their code
  // come last, because staff have probably not typed it.
  const hasIdAsCode = sql`instr(${products.externalCode}, ':' || ${products.id} || ':') > 0`;
  const dishes = db.select().from(products).where(isOnTheMenu).orderBy(hasIdAsCode, asc(products.id)).all();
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
