/*
 * Reads a product's option groups and extras, and saves edited lists of them by comparing these
 * with the stored rows. Rows are first sorted into deleted, changed and added ones; then just the
 * differences are written, so unchanged rows keep their ids and aren't touched. The save functions
 * report what kind of change happened, with mere switches of availability kept apart from other
 * changes. They run several statements without opening a transaction, so a caller that needs all
 * or nothing must provide one.
 */
import { db } from '@main/db';
import { readInput } from '@main/utils/read-input';
import type { ProductDetails } from '@shared/channels/menu';
import { extraGroupItems, productExtraGroups, productExtras } from '@shared/db/schema';
import { extraColumns, extraGroupColumns, extraGroupItemColumns, type newProduct } from '@shared/schemas/menu';
import type { ExtraGroup, Product, ProductExtra } from '@shared/types/records';
import { eq, inArray } from 'drizzle-orm';
import type { z } from 'zod';

type GivenLists = z.output<typeof newProduct>;
type GivenGroup = NonNullable<GivenLists['extraGroups']>[number];
type GivenExtra = NonNullable<GivenLists['extras']>[number];

/** The prices that a product and an option both have. */
export type Priced = Pick<Product, 'price' | 'ifoodPrice' | 'ninefoodPrice'>;

/**
 * Loads the options of all groups with one query and then distributes them. A group without
 * options gets an empty list.
 */
export function readExtraGroups(productId: number): ProductDetails['extraGroups'] {
  const groups = db.select().from(productExtraGroups).where(eq(productExtraGroups.productId, productId)).all();
  const ids = groups.map(({ id }) => id);
  const items =
    ids.length > 0 ? db.select().from(extraGroupItems).where(inArray(extraGroupItems.groupId, ids)).all() : [];
  return groups.map((group) => ({ ...group, items: items.filter(({ groupId }) => groupId === group.id) }));
}

export const readExtras = (productId: number): ProductExtra[] =>
  db.select().from(productExtras).where(eq(productExtras.productId, productId)).all();

/**
 * Without a mode, stored rows missing from the given list are deleted, and a new price clears
 * marketplace prices that weren't changed with it. 'changes' keeps the missing rows;
 * 'keepMarketplacePrices' deletes them but saves marketplace prices as given.
 */
type SaveMode = 'changes' | 'keepMarketplacePrices';

/** Saves the given option groups. Deletes the product's others, unless `mode` is 'changes'. */
export function saveExtraGroups(
  productId: number,
  groups: GivenGroup[],
  mode?: SaveMode,
): { isChanged: boolean; hasDeletions: boolean; switched: number[] } {
  const stored = readExtraGroups(productId);
  const gone = findGone(stored, groups, mode);
  if (gone.length > 0) db.delete(productExtraGroups).where(inArray(productExtraGroups.id, gone)).run();

  let hasDeletions = gone.length > 0;
  let isChanged = hasDeletions;
  // Uses the options read before the deletion, since the rows can no longer be looked up by group.
  const lost = stored.flatMap(({ id, items }) => (gone.includes(id) ? items : []));
  // An option that was sold out when it was deleted counts as switched, the same as in `compare`.
  const switched = lost.flatMap(({ id, available }) => (available ? [] : id));
  const newItems: (typeof extraGroupItems.$inferInsert)[] = [];
  for (const { id, removed, items: givenItems, ...given } of groups) {
    const known = stored.find((group) => group.id === id);
    // Removed groups were already deleted above. In mode 'changes', an unknown id belongs to a
    // group that no longer exists, so it isn't created again; in other modes it is inserted as a
    // new group.
    if (removed || (!known && id && mode === 'changes')) continue;
    const columns = raiseMaximum(given, known);
    isChanged ||= !known || differs(known, columns);
    const groupId = saveExtraGroup(productId, columns, known);
    if (!givenItems) continue; // the group keeps its options
    // For a new group the mode is dropped: in mode 'changes', options that carry an id would
    // otherwise be skipped as deleted, and the group would be saved without them.
    const items = compare(known?.items ?? [], givenItems, known && mode);
    hasDeletions ||= items.gone.length > 0;
    isChanged ||= items.isOther;
    if (items.gone.length > 0) db.delete(extraGroupItems).where(inArray(extraGroupItems.id, items.gone)).run();
    switched.push(...items.switched);
    for (const { id, ...columns } of items.changed) {
      db.update(extraGroupItems).set(columns).where(eq(extraGroupItems.id, id)).run();
    }
    newItems.push(...items.added.map((item) => ({ ...readInput(extraGroupItemColumns, item), groupId })));
  }
  if (newItems.length > 0) db.insert(extraGroupItems).values(newItems).run();
  return { isChanged, hasDeletions, switched };
}

/** Raises a group's maximum to its minimum if it is lower. Otherwise, the product couldn't be sold at the counter. */
export function raiseMaximum<Change extends Partial<ExtraGroup>>(change: Change, known?: ExtraGroup): Change {
  // Values missing from both the change and the stored group count as 0 and 1. A new group with
  // minimum 2 and no maximum therefore gets maximum 2.
  const minimum = change.minSelections ?? known?.minSelections ?? 0;
  const maximum = change.maxSelections ?? known?.maxSelections ?? 1;
  return maximum < minimum ? { ...change, maxSelections: minimum } : change;
}

/**
 * Returns the id in both cases, because new options need it as their `groupId`.
 */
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

/** Saves the extras that belong to no option group. */
export function saveExtras(productId: number, extras: GivenExtra[], mode?: SaveMode) {
  const news = compare(readExtras(productId), extras, mode);
  const { gone, changed, added } = news;
  if (gone.length > 0) db.delete(productExtras).where(inArray(productExtras.id, gone)).run();
  for (const { id, ...columns } of changed) {
    db.update(productExtras).set(columns).where(eq(productExtras.id, id)).run();
  }
  const newExtras = added.map((extra) => ({ ...readInput(extraColumns, extra), productId }));
  if (newExtras.length > 0) db.insert(productExtras).values(newExtras).run();
  return { isChanged: news.isOther, isSwitched: news.switched.length > 0 };
}

type Switched = Pick<Product, 'available'>;
type Given = { id?: number | null; removed?: true };

/**
 * A row marked `removed` goes in any mode; an unmentioned one stays in mode 'changes' alone. With
 * 1, 2 and 3 stored, and 1 and a removed 2 given, the result is 2 and 3, or just 2 in mode
 * 'changes'.
 */
function findGone(stored: { id: number }[], given: Given[], mode?: SaveMode): number[] {
  const givenById = new Map(given.map((row) => [row.id, row]));
  const isGone = (row?: Given) => (row ? row.removed : mode !== 'changes');
  return stored.flatMap(({ id }) => (isGone(givenById.get(id)) ? id : []));
}

/**
 * Sorts the rows without writing anything; the callers do that.
 */
function compare<Row extends Given & Partial<Priced & Switched>>(
  stored: (Priced & Switched & { id: number })[],
  given: Row[],
  mode?: SaveMode,
) {
  const storedById = new Map(stored.map((row) => [row.id, row]));
  const changed: (Row & { id: number })[] = [];
  const added: Row[] = [];
  const gone = findGone(stored, given, mode);
  const deletedWhileSoldOut = stored.flatMap(({ id, available }) => (!available && gone.includes(id) ? id : []));
  const switched = [...deletedWhileSoldOut];
  let isOther = gone.length > 0;
  for (const row of given) {
    const known = row.id ? storedById.get(row.id) : undefined;
    // In mode 'changes', skip rows whose id no longer exists: someone deleted the option while it was being edited.
    if (row.removed || (!known && row.id && mode === 'changes')) continue;
    // Takes over the given availability before comparing, so that a row that was merely switched
    // doesn't set `isOther`. It still lands in `changed` and `switched`.
    isOther ||= !known || differs({ ...known, available: row.available }, row);
    if (!known) added.push(row);
    else if (differs(known, row)) {
      changed.push({
        ...(mode === 'keepMarketplacePrices' ? row : clearMarketplacePricesIfRepriced(known, row)),
        id: known.id,
      });
      if ((row.available ?? known.available) !== known.available) switched.push(known.id);
    }
  }
  return { gone, changed, added, switched, isOther };
}

/**
 * Undefined means "not given" and is no difference, whereas null is a value that can be saved.
 */
const differs = (stored: object, given: object): boolean =>
  Object.entries(given).some(([column, value]) => value !== undefined && value !== stored[column as keyof object]);

/**
 * A marketplace price survives a new base price only if it is changed along with it. Stored 20,
 * iFood 24 and 99Food 25, changed to 22, 24 and 27, becomes 22, null and 27.
 */
export function clearMarketplacePricesIfRepriced<Change extends Partial<Priced>>(
  stored: Priced,
  change: Change,
): Change {
  if (change.price === undefined || change.price === stored.price) return change;
  const priceAt = (column: 'ifoodPrice' | 'ninefoodPrice') =>
    change[column] === stored[column] ? null : (change[column] ?? null);
  return { ...change, ifoodPrice: priceAt('ifoodPrice'), ninefoodPrice: priceAt('ninefoodPrice') };
}
