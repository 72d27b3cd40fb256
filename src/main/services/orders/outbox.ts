import { afterCommit, db, sqlite } from '@main/db';
import { loggerService } from '@main/services/logger.service';
import { beforeQuit } from '@main/shell/system';
import { steadyNow } from '@main/utils/clock';
import { repeat } from '@main/utils/repeat';
import { orders, outbox } from '@shared/db/schema';
import type { Order } from '@shared/types/records';
import type { OrderStatus, OutboxKind } from '@shared/types/values';
import { and, asc, eq, inArray } from 'drizzle-orm';

import { whenBack } from '../outages';
import type { OutletName } from '../outlets';

export type OutboxEntry = typeof outbox.$inferSelect;

/** What must still come of an order's change, also when the program ends or the outside isn't there. */
export interface Errand {
  /** The name of the queue that an entry waits in. One that can't be carried out now holds up those behind it. */
  queueOf: (entry: OutboxEntry) => string;
  /** Who outside is to hear of it. */
  placeOf?: (order: Order) => OutletName;
  /** Whether anybody still wants it. */
  holds: (entry: OutboxEntry, order: Order) => boolean;
  /** Fails when it is to be tried again. */
  carryOut: (entry: OutboxEntry, order: Order) => Promise<void>;
  /** Called after each failure, before the entry counts it. */
  onDelay?: (entry: OutboxEntry, error: unknown) => void;
  longestWaitMs: number;
}

const PASS_EVERY_MS = 5000;
const FIRST_WAIT_MS = 5000;
/** When the program closes, it waits for five: what begins later than this would be torn. */
const LAST_START_MS = 3000;

const errands = new Map<OutboxKind, Errand>();
const inHand = new Map<number, Promise<void>>();
let isClosing = false;

/** Called by whoever knows how to carry out such entries, as it is loaded. */
export function defineErrand(kind: OutboxKind, errand: Errand): void {
  errands.set(kind, errand);
}

/**
 * To be called in the transaction of the change itself: both are kept, or neither. `mayBeKnown`: as if an entry had left
 * this computer before.
 */
export function noteErrands(
  { id: orderId, status }: Pick<Order, 'id' | 'status'>,
  kinds: OutboxKind[],
  { mayBeKnown = false } = {},
): void {
  if (kinds.length === 0) return;
  const notedAt = Date.now();
  const startedAt = mayBeKnown ? notedAt : null;
  db.insert(outbox)
    .values(kinds.map((kind) => ({ orderId, kind, status, notedAt, startedAt })))
    .run();
  afterCommit(carryOutSoon);
}

/** Notes that an entry has left this computer, or that it hasn't after all. Answers false when the entry is gone. */
export const markStarted = ({ id }: OutboxEntry, startedAt: number | null): boolean =>
  db.update(outbox).set({ startedAt }).where(eq(outbox.id, id)).run().changes > 0;

/** Somebody else has seen to it. */
export function dropErrands(orderId: number, kind: OutboxKind, statuses: OrderStatus[]): void {
  const dropped = and(eq(outbox.orderId, orderId), eq(outbox.kind, kind), inArray(outbox.status, statuses));
  if (db.delete(outbox).where(dropped).run().changes > 0) afterCommit(carryOutSoon);
}

/** To be called once the channels and the printers have connected. */
export function startOutbox(): void {
  // Whatever kept them back may be over.
  db.update(outbox).set({ dueAt: 0 }).run();
  carryOutWhatIsDue();
  repeat('recados dos pedidos', PASS_EVERY_MS, carryOutWhatIsDue);
  beforeQuit(finish);
}

let isCalled = false;

/** However much was noted at once, it is looked through once. */
function carryOutSoon(): void {
  if (isCalled) return;
  isCalled = true;
  queueMicrotask(() => {
    isCalled = false;
    carryOutWhatIsDue();
  });
}

/** Begins with the first entry of every queue; each one that is done calls for the next. */
function carryOutWhatIsDue(): void {
  // A restore closes the database before the program ends.
  if (isClosing || !sqlite.open) return;
  const queues = new Set<string>();
  for (const entry of db.select().from(outbox).orderBy(asc(outbox.id)).all()) {
    const errand = errands.get(entry.kind);
    const queue = errand?.queueOf(entry);
    if (!errand || !queue || queues.has(queue)) continue;
    queues.add(queue);
    if (entry.dueAt <= steadyNow() && !inHand.has(entry.id)) inHand.set(entry.id, takeInHand(entry, errand));
  }
}

async function takeInHand(entry: OutboxEntry, errand: Errand): Promise<void> {
  const isDone = await carryOut(entry, errand).catch((error: unknown) => {
    loggerService.error('OrderService', `Pedido #${entry.orderId}: o recado não pôde ser guardado`, error);
    return false;
  });
  inHand.delete(entry.id);
  if (isDone) carryOutWhatIsDue();
}

async function carryOut(entry: OutboxEntry, errand: Errand): Promise<boolean> {
  const order = db.select().from(orders).where(eq(orders.id, entry.orderId)).get();
  try {
    if (order && errand.holds(entry, order)) await errand.carryOut(entry, order);
    db.delete(outbox).where(eq(outbox.id, entry.id)).run();
    return true;
  } catch (error) {
    postpone(entry, errand, error);
    const place = order && errand.placeOf?.(order);
    if (place) whenBack(place, () => hurry(entry));
    return false;
  }
}

function postpone(entry: OutboxEntry, errand: Errand, error: unknown): void {
  errand.onDelay?.(entry, error);
  const { id, orderId, kind, attempts } = entry;
  const wait = Math.min(FIRST_WAIT_MS * 3 ** attempts, errand.longestWaitMs);
  db.update(outbox)
    .set({ attempts: attempts + 1, dueAt: steadyNow() + wait })
    .where(eq(outbox.id, id))
    .run();
  loggerService.warn('OrderService', `Pedido #${orderId}: "${kind}" fica para daqui a ${wait / 1000} s`, error);
}

function hurry({ id }: OutboxEntry): void {
  db.update(outbox).set({ dueAt: 0 }).where(eq(outbox.id, id)).run();
  carryOutSoon();
}

/** What can still be done in the seconds that a closing program has is done now, the rest at the next start. */
async function finish(): Promise<void> {
  setTimeout(() => (isClosing = true), LAST_START_MS);
  while (inHand.size > 0) await Promise.all(inHand.values());
}
