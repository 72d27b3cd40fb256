/*
 * Lists, shows and edits the tables of the room. When reading, it combines each stored row with
 * the unpaid orders for that table's number, so the shown status, the amounts and the occupied
 * time are worked out on each call. When writing, it checks the input first, then checks the
 * stored state and writes inside one transaction. `changeTableStatus` and `releaseTable` both end
 * in `changeTable`, so a status change follows the same path as any other edit. Each write queues
 * a `tables:updated` event to go out after the commit.
 */
import { afterCommit, db, transaction } from '@main/db';
import { announce } from '@main/events';
import { Refusal } from '@main/utils/errors';
import { namesColumns, readInput } from '@main/utils/read-input';
import type { NewTable, TableChange, TableDetails, TableSummary } from '@shared/channels/tables';
import { orders, tables } from '@shared/db/schema';
import { newTable, tableChange, tableCount, tableStatusChange } from '@shared/schemas/tables';
import type { DiningTable } from '@shared/types/records';
import { parseUtc } from '@shared/utils/dates';
import { sumMoney } from '@shared/utils/money';
import { asc, eq } from 'drizzle-orm';

import { findTable, hasOpenBill, onOpenBill, openOrdersOf } from './open-bill';

const BILL_IS_OPEN = 'Mesa possui pedidos abertos. Feche a conta antes de remover.';
const ROW_OF_NEW_TABLES = 5;
const GRID = 150;

export interface TableState extends TableSummary {
  hasReadyOrders: boolean;
}

/** All tables, sorted by number. A table with unpaid orders is `occupied`, whatever status is stored for it. */
export function listTables(): TableState[] {
  // One query loads the open orders of all tables and the code below matches them by number, so
  // the number of queries doesn't grow with the number of tables.
  const open = db
    .select({
      number: orders.tableNumber,
      status: orders.status,
      total: orders.total,
      createdAt: orders.createdAt,
    })
    .from(orders)
    .where(onOpenBill)
    .all();
  return db
    .select()
    .from(tables)
    .orderBy(asc(tables.number))
    .all()
    .map((table) => {
      const bill = open.filter(({ number }) => number === table.number);
      return {
        ...table,
        status: shownStatus(table, bill.length > 0),
        activeOrderCount: bill.length,
        totalAmount: sumMoney(bill.map(({ total }) => total)),
        occupiedSince: earliestOrderTime(bill),
        hasReadyOrders: bill.some(({ status }) => status === 'ready'),
      };
    });
}

export function getTable(id: number): TableDetails | null {
  const table = db.select().from(tables).where(eq(tables.id, id)).get();
  if (!table) return null;
  const bill = openOrdersOf(table.number);
  return {
    ...table,
    status: shownStatus(table, bill.length > 0),
    orders: bill,
    totalAmount: sumMoney(bill.map(({ total }) => total)),
    discount: sumMoney(bill.map(({ discount }) => discount)),
    occupiedSince: earliestOrderTime(bill),
  };
}

/**
 * The unpaid orders decide, not the stored value. A stored `occupied` without a bill is shown as
 * `available`, while a stored `cleaning` without a bill stays `cleaning`.
 */
function shownStatus({ status }: DiningTable, hasBill: boolean): DiningTable['status'] {
  if (hasBill) return 'occupied';
  return status === 'occupied' ? 'available' : status;
}

/**
 * Sorts by parsed time itself, because the query in `listTables` sets no order. An empty bill has
 * no first element and gives null.
 */
const earliestOrderTime = (bill: { createdAt: string }[]): string | null =>
  bill.map(({ createdAt }) => createdAt).toSorted((a, b) => parseUtc(a).getTime() - parseUtc(b).getTime())[0] ?? null;

export function createTable(request: NewTable): { id: number } {
  const table = readInput(newTable, request);
  return transaction(() => {
    refuseTakenNumber(table.number);
    const { id } = db.insert(tables).values(table).returning({ id: tables.id }).get();
    tellOfTables(table.number);
    return { id };
  });
}

export function changeTable(request: TableChange): void {
  const { id, ...change } = readInput(tableChange, request);
  if (!namesColumns(change)) throw new Refusal('Nada a alterar na mesa');
  transaction(() => {
    const table = requireTable(id);
    // Orders refer to a table by its number, not its id, so a new number would cut the table off
    // from its open bill. An unchanged number skips these checks, or the table would be refused
    // for its own number.
    if (change.number !== undefined && change.number !== table.number) {
      refuseOpenBill(table);
      refuseTakenNumber(change.number);
      // Both numbers are announced: when table 4 becomes 9, this event names 9 and the one after
      // the update names 4.
      tellOfTables(change.number);
    }
    db.update(tables)
      .set({ ...change, updatedAt: new Date().toISOString() })
      .where(eq(tables.id, id))
      .run();
    tellOfTables(table.number);
  });
}

/** Deletes a table without an open bill. Its paid orders keep the table's number. */
export function deleteTable(id: number): void {
  transaction(() => {
    const table = requireTable(id);
    // Unpaid orders of a deleted table would no longer appear in `listTables`, which starts from
    // the table rows.
    refuseOpenBill(table);
    db.delete(tables).where(eq(tables.id, id)).run();
    tellOfTables(table.number);
  });
}

/**
 * Storing `available` doesn't hide a bill: while orders are unpaid, `shownStatus` still gives
 * `occupied`.
 */
export function changeTableStatus(request: { tableId: number; status: DiningTable['status'] }): void {
  const { tableId, status } = readInput(tableStatusChange, request);
  changeTable({ id: tableId, status });
}

/** Marks a table as free after it was cleaned. */
export function releaseTable(number: number): void {
  const table = findTable(number);
  if (!table) throw new Refusal('Mesa não encontrada');
  changeTableStatus({ tableId: table.id, status: 'available' });
}

/**
 * The request is the highest number wanted, not how many tables to add. If 1 and 3 exist, a
 * request for 4 inserts 2 and 4 and returns 2. Higher numbers that exist already are left alone.
 */
export function generateTables(request: number): { created: number } {
  const count = readInput(tableCount, request);
  return transaction(() => {
    const numbers = Array.from({ length: count }, (_, index) => index + 1);
    const missing = numbers.filter((number) => !findTable(number));
    for (const number of missing) {
      // The place follows from the number, so a filled gap lands in its own spot of the grid.
      // Table 7 gets posX (6 % 5) * 150 = 150 and posY floor(6 / 5) * 150 = 150.
      const posX = ((number - 1) % ROW_OF_NEW_TABLES) * GRID;
      const posY = Math.floor((number - 1) / ROW_OF_NEW_TABLES) * GRID;
      db.insert(tables)
        .values({ number, label: `Mesa ${number}`, posX, posY })
        .run();
    }
    // One event without a number stands for the whole batch.
    tellOfTables();
    return { created: missing.length };
  });
}

function requireTable(id: number): DiningTable {
  const table = db.select().from(tables).where(eq(tables.id, id)).get();
  if (!table) throw new Refusal('Mesa não encontrada');
  return table;
}

function refuseOpenBill({ number }: DiningTable): void {
  if (hasOpenBill(number)) throw new Refusal(BILL_IS_OPEN);
}

function refuseTakenNumber(number: number): void {
  if (findTable(number)) throw new Refusal(`Já existe a mesa ${number}`);
}

const tellOfTables = (tableNumber?: number) => afterCommit(() => announce('tables:updated', { tableNumber }));
