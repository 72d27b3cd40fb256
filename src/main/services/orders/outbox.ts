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

/**
 * Does one kind of queued work for orders, such as printing tickets. Each entry is one task, kept in the database until
 * it is done.
 */
export interface OutboxHandler {
  /** Returns the name of the entry's queue. If an entry fails, the later ones in its queue wait for it. */
  queueOf: (entry: OutboxEntry) => string;
  /** The service that the entry needs, such as iFood. After an outage of this service, the entry is retried at once. */
  outletFor?: (order: Order) => OutletName;
  /** False if the entry has become pointless, such as a ticket for a cancelled order. It is then removed. */
  isStillWanted: (entry: OutboxEntry, order: Order) => boolean;
  /**
   * Carries out the entry, for example prints the ticket or informs iFood. If it rejects, the entry is retried later.
   */
  process: (entry: OutboxEntry, order: Order) => Promise<void>;
  /** Called after each failure. `entry.attempts` doesn't include this failure yet. */
  onFailure?: (entry: OutboxEntry, error: unknown) => void;
  longestWaitMs: number;
}

const PASS_EVERY_MS = 5000;
const FIRST_WAIT_MS = 5000;
const LAST_START_AFTER_QUIT_MS = 3000;

const handlers = new Map<OutboxKind, OutboxHandler>();
const running = new Map<number, Promise<void>>();
let isClosing = false;

/** Registers the handler for one kind of entry. The module that defines the handler calls this when it is loaded. */
export function defineOutboxHandler(kind: OutboxKind, handler: OutboxHandler): void {
  handlers.set(kind, handler);
}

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

export const markStarted = ({ id }: OutboxEntry, startedAt: number | null): boolean =>
  db.update(outbox).set({ startedAt }).where(eq(outbox.id, id)).run().changes > 0;

export function removeFromOutbox(orderId: number, kind: OutboxKind, statuses: OrderStatus[]): void {
  const dropped = and(eq(outbox.orderId, orderId), eq(outbox.kind, kind), inArray(outbox.status, statuses));
  if (db.delete(outbox).where(dropped).run().changes > 0) afterCommit(processSoon);
}

/** Starts to print and send what is in the outbox. Call this once the printers and sales channels are ready. */
export function startOutbox(): void {
  // Retry everything at once: the cause of earlier failures may be gone after the restart.
  db.update(outbox).set({ dueAt: 0 }).run();
  processDueEntries();
  repeat('recados dos pedidos', PASS_EVERY_MS, processDueEntries);
  beforeQuit(finish);
}

let isScheduled = false;

/** Processes the outbox as soon as the current code has finished. Several calls in a row start it only once. */
function processSoon(): void {
  if (isScheduled) return;
  isScheduled = true;
  queueMicrotask(() => {
    isScheduled = false;
    processDueEntries();
  });
}

/** Starts the first entry of each queue, if that entry is due. */
function processDueEntries(): void {
  // Start nothing while the program is closing, or after its database was closed to restore a backup.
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

async function finish(): Promise<void> {
  setTimeout(() => (isClosing = true), LAST_START_AFTER_QUIT_MS);
  while (running.size > 0) await Promise.all(running.values());
}
