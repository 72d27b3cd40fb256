import { db } from '@main/db';
import { extraGroupItems, integrations, menuSyncQueue, productExtraGroups, products } from '@shared/db/schema';
import type { SyncAction, SyncEntityType, SyncPlatform } from '@shared/types/values';
import { and, eq, not, sql } from 'drizzle-orm';

import { loggerService } from '../logger.service';
import { isOnTheMenu } from '../menu/on-the-menu';

interface Target {
  entityType: SyncEntityType;
  entityId: number;
}

/**
 * Notes, for each place where the menu is sold, that something of it changed. Called inside the transaction of the
 * change itself, so that a change is never kept without its notes; for a product that is to be deleted, while it is still
 * there. The whole menu is ('all', 0).
 *
 * `except` is a platform that the caller tells by itself.
 */
export function enqueueSync(
  entityType: SyncEntityType,
  entityIds: number | readonly number[],
  action: SyncAction,
  { except }: { except?: SyncPlatform } = {},
): void {
  const platforms = getActivePlatforms().filter((platform) => platform !== except);
  for (const entityId of [entityIds].flat()) {
    if (entityType === 'product' && action === 'upsert' && isIngredient(entityId)) continue;
    for (const platform of platforms) {
      for (const target of targetsFor(platform, { entityType, entityId })) pushToQueue(platform, target, action);
    }
  }
}

/** Nobody sells them. One that was a dish until now is noted as deleted. */
const isIngredient = (productId: number): boolean =>
  db
    .select({ id: products.id })
    .from(products)
    .where(and(eq(products.id, productId), not(isOnTheMenu)))
    .get() !== undefined;

/** What only the web menu shows has changed: the restaurant's own data, its coupons, its fees. */
export const enqueueWebMenu = (): void => pushToQueue('digital_menu', { entityType: 'all', entityId: 0 }, 'upsert');

/** The web menu is always told: whether it is paused is its own matter. */
function getActivePlatforms(): SyncPlatform[] {
  const rows = db.select().from(integrations).all();
  const ifoodIsPaired = rows.some((row) => row.provider === 'ifood' && row.status === 'active' && row.accessToken);
  const ninefoodIsKnown = rows.some((row) => row.provider === 'ninefood');
  return [
    'digital_menu',
    ...(ifoodIsPaired ? ['ifood' as const] : []),
    ...(ninefoodIsKnown ? ['ninefood' as const] : []),
  ];
}

/**
 * 99Food takes options one by one and the menu whole; iFood takes nothing but products and categories. Ingredients are
 * nowhere for sale.
 */
function targetsFor(platform: SyncPlatform, target: Target): Target[] {
  const { entityType, entityId } = target;
  if (platform === 'ninefood') return [target];
  if (entityType === 'all' && platform === 'ifood')
    return db.select({ id: products.id }).from(products).where(isOnTheMenu).all().map(product);
  if (entityType === 'extraGroup') return getProductIdForExtraGroup(entityId).map(product);
  if (entityType === 'extraGroupItem') return getProductIdForExtraItem(entityId).map(product);
  return [target];
}

const product = ({ id }: { id: number }): Target => ({ entityType: 'product', entityId: id });

const getProductIdForExtraGroup = (groupId: number) =>
  db
    .select({ id: productExtraGroups.productId })
    .from(productExtraGroups)
    .where(eq(productExtraGroups.id, groupId))
    .all();

const getProductIdForExtraItem = (itemId: number) =>
  db
    .select({ id: productExtraGroups.productId })
    .from(extraGroupItems)
    .innerJoin(productExtraGroups, eq(productExtraGroups.id, extraGroupItems.groupId))
    .where(eq(extraGroupItems.id, itemId))
    .all();

function pushToQueue(platform: SyncPlatform, { entityType, entityId }: Target, action: SyncAction): void {
  try {
    const productId = entityType === 'product' ? entityId : null;
    upsert ??= prepareUpsert();
    upsert.run({ platform, entityType, entityId, action, productId });
  } catch (error) {
    loggerService.error('SyncQueue', `Erro ao inserir na fila para ${platform} (${entityType}:${entityId})`, error);
  }
}

/** Put together at the first edit: the tables don't exist before the migrations, and it takes longer than to run it. */
let upsert: ReturnType<typeof prepareUpsert> | undefined;

/** Each further change of a target waits again from the start, so that a burst of edits is sent once. */
function prepareUpsert() {
  const scheduledFor = sql`datetime('now', '+5 seconds')`;
  return db
    .insert(menuSyncQueue)
    .values({
      platform: sql.placeholder('platform'),
      entityType: sql.placeholder('entityType'),
      entityId: sql.placeholder('entityId'),
      action: sql.placeholder('action'),
      externalCode: sql`(SELECT ${products.externalCode} FROM ${products} WHERE ${products.id} = ${sql.placeholder('productId')})`,
      scheduledFor,
    })
    .onConflictDoUpdate({
      target: [menuSyncQueue.platform, menuSyncQueue.entityType, menuSyncQueue.entityId],
      set: {
        action: sql`excluded.action`,
        externalCode: sql`excluded.external_code`,
        status: 'pending',
        attempts: 0,
        // Tells the worker that the target changed again while it was being sent.
        version: sql`${menuSyncQueue.version} + 1`,
        lastError: null,
        scheduledFor,
      },
    })
    .prepare();
}
