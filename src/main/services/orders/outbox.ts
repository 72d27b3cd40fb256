import { afterCommit, db } from '@main/db';
import { loggerService } from '@main/services/logger.service';
import { notificationsService } from '@main/services/notification.service';
import { outletOf } from '@main/services/outlets';
import { messageOf } from '@main/utils/errors';
import { repeat } from '@main/utils/repeat';
import { orders, outbox } from '@shared/db/schema';
import type { Order } from '@shared/types/records';
import type { OrderStatus } from '@shared/types/values';
import { asc, eq } from 'drizzle-orm';

import { hearsByMessage, sendStatusMessage } from './customer-messages';

type Entry = typeof outbox.$inferSelect;

const STANDS_FOR_MS = { status: 24 * 60 * 60_000, message: 30 * 60_000 };
const PASS_EVERY_MS = 5000;
const FIRST_WAIT_MS = 5000;
const LONGEST_WAIT_MS = 10 * 60_000;
/** By then it is more than a hiccup, and somebody should look at the marketplace's own page. */
const ATTEMPTS_BEFORE_NOTICE = 4;

/**
 * Keeps, in the transaction of a status change, what has to be told outside. A program that ends before it could tell
 * does so at its next start.
 */
export function noteStatusChange(order: Order, status: OrderStatus, { skipOutlet }: { skipOutlet: boolean }): void {
  const note = (kind: Entry['kind']) =>
    db.insert(outbox).values({ orderId: order.id, kind, status, notedAt: Date.now() }).run();
  if (!skipOutlet && order.externalId && outletOf(order.source)?.pushStatus) note('status');
  if (hearsByMessage(order)) note('message');
  afterCommit(() => void tellWhatIsDue());
}

/** To be called once the channels have connected. */
export function startOutbox(): void {
  void tellWhatIsDue();
  repeat('recados dos pedidos', PASS_EVERY_MS, tellWhatIsDue);
}

/** The queues that are being worked off now, by order and kind: each is told in the order of its changes. */
const busy = new Set<string>();

async function tellWhatIsDue(): Promise<void> {
  const queues = new Map<string, Entry[]>();
  for (const entry of db.select().from(outbox).orderBy(asc(outbox.id)).all()) {
    const queue = `${entry.kind} ${entry.orderId}`;
    queues.set(queue, [...(queues.get(queue) ?? []), entry]);
  }
  await Promise.all([...queues].map(([queue, entries]) => workOff(queue, entries)));
}

async function workOff(queue: string, entries: Entry[]): Promise<void> {
  if (busy.has(queue)) return;
  busy.add(queue);
  try {
    for (const entry of entries) if (!(await tell(entry))) return;
  } finally {
    busy.delete(queue);
  }
  // Noted while the others were told.
  const next = db.select().from(outbox).where(eq(outbox.orderId, entries[0]!.orderId)).all();
  if (next.some(({ attempts }) => attempts === 0)) await tellWhatIsDue();
}

/** Answers whether the next entry's turn has come. */
async function tell(entry: Entry): Promise<boolean> {
  if (entry.dueAt > Date.now()) return false;
  const order = db.select().from(orders).where(eq(orders.id, entry.orderId)).get();
  try {
    if (order && holds(entry, order)) {
      if (entry.kind === 'status') await outletOf(order.source)?.pushStatus?.(order, entry.status);
      else await sendStatusMessage(order, entry.status);
    }
    db.delete(outbox).where(eq(outbox.id, entry.id)).run();
    return true;
  } catch (error) {
    postpone(entry, error);
    return false;
  }
}

/** A marketplace wants every step, unless the order is off. A customer wants to know how things stand now. */
function holds({ kind, status, notedAt }: Entry, order: Order): boolean {
  if (Date.now() - notedAt > STANDS_FOR_MS[kind]) return false;
  return status === order.status || (kind === 'status' && order.status !== 'cancelled');
}

function postpone({ id, orderId, kind, attempts: before }: Entry, error: unknown): void {
  const attempts = before + 1;
  const wait = Math.min(FIRST_WAIT_MS * 3 ** before, LONGEST_WAIT_MS);
  db.update(outbox)
    .set({ attempts, dueAt: Date.now() + wait, lastError: messageOf(error) })
    .where(eq(outbox.id, id))
    .run();
  const what = kind === 'status' ? 'O status não chegou à plataforma' : 'O cliente não recebeu o aviso';
  loggerService.warn('OrderService', `Pedido #${orderId}: ${what} (tentativa ${attempts})`, error);
  if (kind === 'status' && attempts === ATTEMPTS_BEFORE_NOTICE) notificationsService.notifyUnsentStatus(orderId);
}
