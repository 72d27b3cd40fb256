/*
 * Validates a change to one group or option, writes it, and queues the product it belongs to for
 * sending again. The write and the queueing share one transaction, so the queue is filled from the
 * rows as they are after the write. Input is checked before the transaction starts, so invalid
 * input touches nothing. Marking the menu sync as pending comes last and logs its own errors, so a
 * failure there doesn't undo the change.
 */
import { db, transaction } from '@main/db';
import { namesColumns, readInput } from '@main/utils/read-input';
import { extraGroupItems, productExtraGroups } from '@shared/db/schema';
import { recordId } from '@shared/schemas/fields';
import {
  type ExtraGroupChange,
  extraGroupChange,
  type ExtraGroupItemChange,
  extraGroupItemChange,
  type NewExtraGroup,
  newExtraGroup,
  type NewExtraGroupItem,
  newExtraGroupItem,
} from '@shared/schemas/menu';
import type { ExtraGroup, ExtraGroupItem } from '@shared/types/records';
import { CHANGED } from '@shared/types/values';
import { eq } from 'drizzle-orm';

import { enqueueMenu, enqueueSwitchedOptions } from '../sync/sync-queue';
import { enqueueGroup, enqueueOptionsOf, markMenuSyncPending } from './option-pushes';
import { clearMarketplacePricesIfRepriced, raiseMaximum } from './product-options';

/**
 * Creates, changes or deletes single option groups and options. To save all groups of a product at once, use
 * `saveExtraGroups`.
 */
export const optionGroups = {
  createGroup(input: NewExtraGroup): ExtraGroup {
    const columns = readInput(newExtraGroup, input);
    return changeAndMarkPending(() => {
      const group = db.insert(productExtraGroups).values(raiseMaximum(columns)).returning().get();
      enqueueOptionsOf(group.productId);
      return group;
    });
  },

  updateGroup(input: ExtraGroupChange): ExtraGroup | null {
    const { id, ...columns } = readInput(extraGroupChange, input);
    return changeAndMarkPending(() => {
      const readGroup = () => db.select().from(productExtraGroups).where(eq(productExtraGroups.id, id)).get();
      // The stored group is needed because a change may name just one of the two limits: with 0 to
      // 1 stored and a new minimum of 3, the maximum 3 is written as well.
      const change = raiseMaximum(columns, readGroup());
      // Drizzle throws if `set` gets no values, so a change that names nothing but the id skips
      // the update.
      if (namesColumns(change)) db.update(productExtraGroups).set(change).where(eq(productExtraGroups.id, id)).run();
      const group = readGroup();
      if (group) enqueueOptionsOf(group.productId);
      return group ?? null;
    });
  },

  deleteGroup(groupId: number): void {
    const id = readInput(recordId, groupId);
    changeAndMarkPending(() => {
      // The deleted row is returned because it is the last place to learn which product the group
      // belonged to.
      const group = db.delete(productExtraGroups).where(eq(productExtraGroups.id, id)).returning().get();
      if (!group) return;
      enqueueOptionsOf(group.productId);
      enqueueMenu();
    });
  },

  createItem(input: NewExtraGroupItem): ExtraGroupItem {
    const columns = readInput(newExtraGroupItem, input);
    return changeAndMarkPending(() => {
      const item = db.insert(extraGroupItems).values(columns).returning().get();
      enqueueGroup(item.groupId);
      return item;
    });
  },

  updateItem(input: ExtraGroupItemChange): ExtraGroupItem | null {
    const { id, ...columns } = readInput(extraGroupItemChange, input);
    return changeAndMarkPending(() => {
      const readItem = () => db.select().from(extraGroupItems).where(eq(extraGroupItems.id, id)).get();
      // The state before the update decides whether the price changed and, further down, whether
      // the option was really switched.
      const stored = readItem();
      if (!stored) return null;
      const change = clearMarketplacePricesIfRepriced(stored, columns);
      if (namesColumns(change)) db.update(extraGroupItems).set(change).where(eq(extraGroupItems.id, id)).run();
      // Availability alone is queued as a lighter kind of change: `{ available: false }` gives
      // `CHANGED.switched`, while `{ available: false, price: 12 }` gives `CHANGED.options`.
      const { available: _switched, ...others } = change;
      enqueueGroup(stored.groupId, namesColumns(others) ? CHANGED.options : CHANGED.switched);
      const item = readItem()!;
      // Compares stored values, not the input, so that sending the same availability again queues
      // no switch.
      if (item.available !== stored.available) enqueueSwitchedOptions([id]);
      return item;
    });
  },

  deleteItem(itemId: number): void {
    const id = readInput(recordId, itemId);
    changeAndMarkPending(() => {
      const item = db.delete(extraGroupItems).where(eq(extraGroupItems.id, id)).returning().get();
      if (!item) return;
      enqueueGroup(item.groupId);
      enqueueMenu();
    });
  },
};

/**
 * The mark is also set if `change` found no row and returned early.
 */
const changeAndMarkPending = <Result>(change: () => Result): Result =>
  transaction(() => {
    const result = change();
    markMenuSyncPending();
    return result;
  });
