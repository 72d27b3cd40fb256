import { db } from '@main/db';
import { readSetting } from '@main/db/settings';
import { notificationsService } from '@main/services/notification.service';
import { printerService, receiptCopies } from '@main/services/printer.service';
import { NOT_PRINTED } from '@main/services/printing/printer';
import { isRefusal, Refusal, textFor } from '@main/utils/errors';
import { outbox } from '@shared/db/schema';
import type { Order } from '@shared/types/records';
import { ORDER_PAPERS, type OrderPaper, type OrderType, type OutboxKind } from '@shared/types/values';
import { isFinalStatus } from '@shared/utils/status.utils';
import { and, asc, eq, inArray, isNull } from 'drizzle-orm';

import { wasDueLongAgo } from './created-at';
import { defineOutboxHandler, type OutboxHandler, markStarted, addToOutbox, type OutboxEntry } from './outbox';
import { getOrder } from './records';
import { isStillToPrepare } from './to-prepare';

/** True if the settings say that receipts for this type of order print automatically. */
export function wantsReceipt(orderType: OrderType | undefined): boolean {
  const mode = readSetting('global_auto_print');
  return mode === 'all' || (mode === 'delivery' && orderType === 'delivery');
}

export function printConfirmedOrder(order: Order): void {
  // No receipt for a table's order: the guests get the table's bill when they pay.
  const receipt = order.orderType !== 'table' && wantsReceipt(order.orderType);
  // An order that is ready at once has nothing to prepare, so the kitchen needs no ticket.
  printAutomatically(order, { receipt, kitchen: order.status !== 'ready' });
}

/**
 * Queues the order's receipts and kitchen ticket for printing. Call it in the transaction that stores the order, so
 * they print even after a crash.
 */
export function printAutomatically(
  order: Order,
  { receipt, kitchen = true }: { receipt: boolean; kitchen?: boolean },
): void {
  const papers: OrderPaper[] = receipt ? Array(receiptCopies(order)).fill('full') : [];
  if (kitchen && readSetting('global_auto_print_kitchen')) papers.push('kitchen');
  addToOutbox(order, papers);
}

/** Prints an order's receipt or kitchen ticket at the request of staff. */
export async function printOrder(orderId: number, paper: OrderPaper): Promise<void> {
  const order = orderId ? getOrder(orderId) : null;
  if (!order) throw new Refusal('Order not found', { code: 'order_not_found' });
  await printerService.printOrder(order, paper, () => {
    // The paper may still be queued for automatic printing. It must not print twice.
    db.delete(outbox)
      .where(and(eq(outbox.orderId, orderId), eq(outbox.kind, paper), isNull(outbox.startedAt)))
      .run();
    return true;
  });
}

const PAPER_NAMES: Record<OrderPaper, string> = { full: 'cupom', kitchen: 'cozinha' };
const MOST_NAMED = 4;

const isPaper = ({ kind }: OutboxEntry): boolean => (ORDER_PAPERS as readonly string[]).includes(kind);

/**
 * True if a paper is still worth printing late. A kitchen ticket for a prepared order would make the kitchen cook it
 * twice.
 */
const isStillUseful = (kind: OutboxKind, { id, status }: Order): boolean =>
  kind === 'kitchen' ? isStillToPrepare(id) : !isFinalStatus(status);

const printing: OutboxHandler = {
  queueOf: ({ kind }) => printerService.printerOf(kind as OrderPaper),
  // The first attempt prints even if the order is finished, because counter sales finish at once. Retries skip papers
  // that are no longer useful.
  isStillWanted: ({ kind, attempts, notedAt }, order) =>
    order.status !== 'cancelled' && !wasDueLongAgo(order, notedAt) && (attempts === 0 || isStillUseful(kind, order)),
  async process(entry, { id }) {
    if (entry.startedAt)
      return notify([entry], 'O ZarnFood fechou durante a impressão. Se o papel não saiu inteiro, imprima de novo.');
    try {
      await printerService.printOnce(getOrder(id)!, entry.kind as OrderPaper, () => markStarted(entry, Date.now()));
    } catch (error) {
      // Don't retry if something may have been printed: a second kitchen ticket would have the dishes cooked twice.
      if (!isRefusal(error, NOT_PRINTED)) return notify([entry], textFor(error));
      markStarted(entry, null);
      throw error;
    }
  },
  onFailure(entry, error) {
    const queue = printing.queueOf(entry);
    const untold = db.select().from(outbox).where(eq(outbox.attempts, 0)).orderBy(asc(outbox.id)).all();
    const heldUp = untold.filter((other) => isPaper(other) && printing.queueOf(other) === queue);
    if (heldUp.length === 0) return;
    const ids = heldUp.map(({ id }) => id);
    db.update(outbox).set({ attempts: 1 }).where(inArray(outbox.id, ids)).run();
    notify(heldUp, `${textFor(error)} A impressão sai automaticamente quando a impressora voltar.`);
  },
  longestWaitMs: 15_000,
};
for (const paper of ORDER_PAPERS) defineOutboxHandler(paper, printing);

function notify(papers: OutboxEntry[], reason: string): void {
  const names = [...new Set(papers.map(({ kind, orderId }) => `${PAPER_NAMES[kind as OrderPaper]} #${orderId}`))];
  const more = names.length > MOST_NAMED ? ` e mais ${names.length - MOST_NAMED}` : '';
  const list = names.slice(0, MOST_NAMED).join(', ') + more;
  notificationsService.notifyPrintFailure(papers[0]!.orderId, `${list[0]!.toUpperCase()}${list.slice(1)}: ${reason}`);
}
