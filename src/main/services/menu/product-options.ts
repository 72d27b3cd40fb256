import { db } from '@main/db';
import { readInput } from '@main/utils/read-input';
import type { ProductDetails } from '@shared/channels/menu';
import { extraGroupItems, productExtraGroups, productExtras } from '@shared/db/schema';
import { extraColumns, extraGroupColumns, extraGroupItemColumns, type newProduct } from '@shared/schemas/menu';
import type { ExtraGroup, ProductExtra } from '@shared/types/records';
import { eq, inArray } from 'drizzle-orm';
import type { z } from 'zod';

type GivenLists = z.output<typeof newProduct>;
type GivenGroup = NonNullable<GivenLists['extraGroups']>[number];
type GivenExtra = NonNullable<GivenLists['extras']>[number];

export function readExtraGroups(productId: number): ProductDetails['extraGroups'] {
  const groups = db.select().from(productExtraGroups).where(eq(productExtraGroups.productId, productId)).all();
  const ids = groups.map(({ id }) => id);
  const items =
    ids.length > 0 ? db.select().from(extraGroupItems).where(inArray(extraGroupItems.groupId, ids)).all() : [];
  return groups.map((group) => ({ ...group, items: items.filter(({ groupId }) => groupId === group.id) }));
}

export const readExtras = (productId: number): ProductExtra[] =>
  db.select().from(productExtras).where(eq(productExtras.productId, productId)).all();

/** Makes the stored groups what the list says; options come with their group, and stay where it brings no list. */
export function saveExtraGroups(productId: number, groups: GivenGroup[]): void {
  const stored = readExtraGroups(productId);
  const { gone } = compare(stored, groups);
  if (gone.length > 0) db.delete(productExtraGroups).where(inArray(productExtraGroups.id, gone)).run();

  const newItems: (typeof extraGroupItems.$inferInsert)[] = [];
  for (const { id, items: givenItems, ...columns } of groups) {
    const known = stored.find((group) => group.id === id);
    if (!known && id && !(columns.name && givenItems)) continue; // removed meanwhile
    const groupId = saveExtraGroup(productId, columns, known);
    const items = compare(known?.items ?? [], givenItems ?? known?.items ?? []);
    if (items.gone.length > 0) db.delete(extraGroupItems).where(inArray(extraGroupItems.id, items.gone)).run();
    for (const { id, ...columns } of items.changed) {
      db.update(extraGroupItems).set(columns).where(eq(extraGroupItems.id, id)).run();
    }
    newItems.push(...items.added.map((item) => ({ ...readInput(extraGroupItemColumns, item), groupId })));
  }
  if (newItems.length > 0) db.insert(extraGroupItems).values(newItems).run();
}

function saveExtraGroup(productId: number, columns: Partial<ExtraGroup>, known?: ExtraGroup): number {
  if (!known) {
    const group = { ...readInput(extraGroupColumns, columns), productId };
    return db.insert(productExtraGroups).values(group).returning({ id: productExtraGroups.id }).get().id;
  }
  if (differs(known, columns)) {
    db.update(productExtraGroups).set(columns).where(eq(productExtraGroups.id, known.id)).run();
  }
  return known.id;
}

export function saveExtras(productId: number, extras: GivenExtra[]): void {
  const { gone, changed, added } = compare(readExtras(productId), extras);
  if (gone.length > 0) db.delete(productExtras).where(inArray(productExtras.id, gone)).run();
  for (const { id, ...columns } of changed) {
    db.update(productExtras).set(columns).where(eq(productExtras.id, id)).run();
  }
  const newExtras = added.map((extra) => ({ ...readInput(extraColumns, extra), productId }));
  if (newExtras.length > 0) db.insert(productExtras).values(newExtras).run();
}

/**
 * How the given list differs from the stored rows. An id that belongs elsewhere, to another product's group say, counts
 * as new. Most of what a dialog sends back is as it was, and costs no write.
 */
function compare<Given extends { id?: number | null; name?: string; price?: number }>(
  stored: { id: number }[],
  given: Given[],
) {
  const storedById = new Map(stored.map((row) => [row.id, row]));
  const givenIds = new Set(given.map(({ id }) => id));
  const difference = {
    gone: stored.map(({ id }) => id).filter((id) => !givenIds.has(id)),
    changed: [] as (Given & { id: number })[],
    added: [] as Given[],
  };
  for (const row of given) {
    const known = row.id ? storedById.get(row.id) : undefined;
    // Somebody else has removed it meanwhile: what was changed of it doesn't bring it back.
    if (!known && row.id && (row.name === undefined || row.price === undefined)) continue;
    if (!known) difference.added.push(row);
    else if (differs(known, row)) difference.changed.push({ ...row, id: known.id });
  }
  return difference;
}

const differs = (stored: object, given: object): boolean =>
  Object.entries(given).some(([column, value]) => value !== undefined && value !== stored[column as keyof object]);
