import { db } from '@main/db';
import type { ProductDetails } from '@shared/channels/menu';
import { extraGroupItems, productExtraGroups, productExtras } from '@shared/db/schema';
import { extraColumns, extraGroupColumns, extraGroupItemColumns, type newProduct } from '@shared/schemas/menu';
import { eq, inArray } from 'drizzle-orm';
import type { z } from 'zod';

import { namesColumns, readInput } from './read-input';

type GivenLists = z.output<typeof newProduct>;
type GivenGroup = NonNullable<GivenLists['extraGroups']>[number];
type GivenItem = NonNullable<GivenGroup['items']>[number];
type GivenExtra = NonNullable<GivenLists['extras']>[number];

/** A product's option groups with their options, and its loose extras: three queries, however many there are. */
export function readOptions(productId: number): Pick<ProductDetails, 'extraGroups' | 'extras'> {
  const groups = db.select().from(productExtraGroups).where(eq(productExtraGroups.productId, productId)).all();
  const items = db
    .select()
    .from(extraGroupItems)
    .where(
      inArray(
        extraGroupItems.groupId,
        groups.map((group) => group.id),
      ),
    )
    .all();
  return {
    extraGroups: groups.map((group) => ({ ...group, items: items.filter((item) => item.groupId === group.id) })),
    extras: db.select().from(productExtras).where(eq(productExtras.productId, productId)).all(),
  };
}

export function saveExtraGroups(productId: number, groups: GivenGroup[]): void {
  const stored = db
    .select({ id: productExtraGroups.id })
    .from(productExtraGroups)
    .where(eq(productExtraGroups.productId, productId))
    .all();
  reconcile(stored, groups, {
    remove: (ids) => db.delete(productExtraGroups).where(inArray(productExtraGroups.id, ids)).run(),
    change: (id, { items, ...columns }) => {
      if (namesColumns(columns)) {
        db.update(productExtraGroups).set(columns).where(eq(productExtraGroups.id, id)).run();
      }
      if (items) saveGroupItems(id, items);
    },
    add: ({ items, ...columns }) => {
      const { id } = db
        .insert(productExtraGroups)
        .values({ ...readInput(extraGroupColumns, columns), productId })
        .returning({ id: productExtraGroups.id })
        .get();
      if (items) saveGroupItems(id, items);
    },
  });
}

function saveGroupItems(groupId: number, items: GivenItem[]): void {
  const stored = db
    .select({ id: extraGroupItems.id })
    .from(extraGroupItems)
    .where(eq(extraGroupItems.groupId, groupId))
    .all();
  reconcile(stored, items, {
    remove: (ids) => db.delete(extraGroupItems).where(inArray(extraGroupItems.id, ids)).run(),
    change: (id, columns) => {
      if (namesColumns(columns)) db.update(extraGroupItems).set(columns).where(eq(extraGroupItems.id, id)).run();
    },
    add: (columns) =>
      db
        .insert(extraGroupItems)
        .values({ ...readInput(extraGroupItemColumns, columns), groupId })
        .run(),
  });
}

export function saveExtras(productId: number, extras: GivenExtra[]): void {
  const stored = db
    .select({ id: productExtras.id })
    .from(productExtras)
    .where(eq(productExtras.productId, productId))
    .all();
  reconcile(stored, extras, {
    remove: (ids) => db.delete(productExtras).where(inArray(productExtras.id, ids)).run(),
    change: (id, columns) => {
      if (namesColumns(columns)) db.update(productExtras).set(columns).where(eq(productExtras.id, id)).run();
    },
    add: (columns) =>
      db
        .insert(productExtras)
        .values({ ...readInput(extraColumns, columns), productId })
        .run(),
  });
}

/**
 * Makes the stored rows what the given list says: rows that it no longer names go, those under a known id change, and
 * the rest are new. An id that belongs elsewhere, to another product's group say, counts as new too.
 */
function reconcile<Given extends { id?: number | null }>(
  stored: { id: number }[],
  given: Given[],
  rows: {
    remove: (ids: number[]) => void;
    change: (id: number, columns: Omit<Given, 'id'>) => void;
    add: (columns: Omit<Given, 'id'>) => void;
  },
): void {
  const storedIds = new Set(stored.map(({ id }) => id));
  const givenIds = new Set(given.map(({ id }) => id));
  const missing = [...storedIds].filter((id) => !givenIds.has(id));
  if (missing.length > 0) rows.remove(missing);
  for (const { id, ...columns } of given) {
    if (id && storedIds.has(id)) rows.change(id, columns);
    else rows.add(columns);
  }
}
