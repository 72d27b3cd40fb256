import { afterCommit, db, sqlite } from '@main/db';
import { loggerService } from '@main/services/logger.service';
import { beforeQuit } from '@main/shell/system';
import { steadyNow } from '@main/utils/clock';
import { repeat } from '@main/utils/repeat';
import { orders, outbox } from '@shared/db/schema';
import type { Order } from '@shared/types/records';
import type { OrderStatus, OutboxKind } from '@shared/types/values';
import { and, asc, eq, inArray } from 'drizzle-orm';

import { retryWhenReachable } from '../outages';
import type { OutletName } from '../outlets';

export type OutboxEntry = typeof outbox.$inferSelect;

/** What must still come of an order's change, also when the program ends or the outside isn't there. */
export interface OutboxHandler {
  /** The name of the queue that an entry waits in. One that can't be carried out now holds up those behind it. */
  queueOf: (entry: OutboxEntry) => string;
  /** Who outside is to hear of it. */
  outletFor?: (order: Order) => OutletName;
  /** Whether anybody still wants it. */
  isStillWanted: (entry: OutboxEntry, order: Order) => boolean;
  /** Fails when it is to be tried again. */
  process: (entry: OutboxEntry, order: Order) => Promise<void>;
  /** Called after each failure, before the entry counts it. */
  onFailure?: (entry: OutboxEntry, error: unknown) => void;
  longestWaitMs: number;
}

const PASS_EVERY_MS = 5000;
const FIRST_WAIT_MS = 5000;
/** When the program closes, it waits for five: what begins later than this would be torn. */
const LAST_START_MS = 3000;

const handlers = new Map<OutboxKind, OutboxHandler>();
const running = new Map<number, Promise<void>>();
let isClosing = false;

/** Called by whoever knows how to carry out such entries, as it is loaded. */
export function defineOutboxHandler(kind: OutboxKind, handler: OutboxHandler): void {
  handlers.set(kind, handler);
}

/**
 * To be called in the transaction of the change itself: both are kept, or neither. `mayHaveBeenSent`: as if an entry had left
 * this computer before.
 */
export function addToOutbox(
  { id: orderId, status }: Pick<Order, 'id' | 'status'>,
  kinds: OutboxKind[],
  { mayHaveBeenSent = false } = {},
): void {
  if (kinds.length === 0) return;
  const notedAt = Date.now();
  const startedAt = mayHaveBeenSent ? notedAt : null;
  db.insert(outbox)
    .values(kinds.map((kind) => ({ orderId, kind, status, notedAt, startedAt })))
    .run();
  afterCommit(processSoon);
}

/** Notes that an entry has left this computer, or that it hasn't after all. Answers false when the entry is gone. */
export const markStarted = ({ id }: OutboxEntry, startedAt: number | null): boolean =>
  db.update(outbox).set({ startedAt }).where(eq(outbox.id, id)).run().changes > 0;

/** Somebody else has seen to it. */
export function removeFromOutbox(orderId: number, kind: OutboxKind, statuses: OrderStatus[]): void {
  const dropped = and(eq(outbox.orderId, orderId), eq(outbox.kind, kind), inArray(outbox.status, statuses));
  if (db.delete(outbox).where(dropped).run().changes > 0) afterCommit(processSoon);
}

/** To be called once the channels and the printers have connected. */
export function startOutbox(): void {
  // Whatever kept them back may be over.
  db.update(outbox).set({ dueAt: 0 }).run();
  processDueEntries();
  repeat('recados dos pedidos', PASS_EVERY_MS, processDueEntries);
  beforeQuit(finish);
}

let isScheduled = false;

/** However much was noted at once, it is looked through once. */
function processSoon(): void {
  if (isScheduled) return;
  isScheduled = true;
  queueMicrotask(() => {
    isScheduled = false;
    processDueEntries();
  });
}

/** Begins with the first entry of every queue; each one that is done calls for the next. */
function processDueEntries(): void {
  // A restore closes the database before the program ends.
  if (isClosing || !sqlite.open) return;
  const queues = new Set<string>();
  for (const entry of db.select().from(outbox).orderBy(asc(outbox.id)).all()) {
    const handler = handlers.get(entry.kind);
    const queue = handler?.queueOf(entry);
    if (!handler || !queue || queues.has(queue)) continue;
    queues.add(queue);
    if (entry.dueAt <= steadyNow() && !running.has(entry.id)) running.set(entry.id, run(entry, handler));
  }
}

async function run(entry: OutboxEntry, handler: OutboxHandler): Promise<void> {
  const isDone = await processEntry(entry, handler).catch((error: unknown) => {
    loggerService.error('OrderService', `Pedido #${entry.orderId}: o recado não pôde ser guardado`, error);
    return false;
  });
  running.delete(entry.id);
  if (isDone) processDueEntries();
}

async function processEntry(entry: OutboxEntry, handler: OutboxHandler): Promise<boolean> {
  const order = db.select().from(orders).where(eq(orders.id, entry.orderId)).get();
  try {
    if (order && handler.isStillWanted(entry, order)) await handler.process(entry, order);
    db.delete(outbox).where(eq(outbox.id, entry.id)).run();
    return true;
  } catch (error) {
    postpone(entry, handler, error);
    const outlet = order && handler.outletFor?.(order);
    if (outlet) retryWhenReachable(outlet, () => retryNow(entry));
    return false;
  }
}

function postpone(entry: OutboxEntry, handler: OutboxHandler, error: unknown): void {
  handler.onFailure?.(entry, error);
  const { id, orderId, kind, attempts } = entry;
  const wait = Math.min(FIRST_WAIT_MS * 3 ** attempts, handler.longestWaitMs);
  db.update(outbox)
    .set({ attempts: attempts + 1, dueAt: steadyNow() + wait })
    .where(eq(outbox.id, id))
    .run();
  loggerService.warn('OrderService', `Pedido #${orderId}: "${kind}" fica para daqui a ${wait / 1000} s`, error);
}

function retryNow({ id }: OutboxEntry): void {
  db.update(outbox).set({ dueAt: 0 }).where(eq(outbox.id, id)).run();
  processSoon();
}

/** What can still be done in the seconds that a closing program has is done now, the rest at the next start. */
async function finish(): Promise<void> {
  setTimeout(() => (isClosing = true), LAST_START_MS);
  while (running.size > 0) await Promise.all(running.values());
}
