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

/** Whether the settings ask for the receipts of such orders by themselves. */
export function wantsReceipt(orderType: OrderType | undefined): boolean {
  const mode = readSetting('global_auto_print');
  return mode === 'all' || (mode === 'delivery' && orderType === 'delivery');
}

export function printConfirmedOrder(order: Order): void {
  // A table pays at the end: its receipt is the bill.
  const receipt = order.orderType !== 'table' && wantsReceipt(order.orderType);
  // With nothing to cook it was ready at once.
  printAutomatically(order, { receipt, kitchen: order.status !== 'ready' });
}

/**
 * At most one receipt, in its copies, and one kitchen ticket. To be called in the order's own transaction: what can't
 * print now waits for its printer, whatever happens to the program.
 */
export function printAutomatically(
  order: Order,
  { receipt, kitchen = true }: { receipt: boolean; kitchen?: boolean },
): void {
  const papers: OrderPaper[] = receipt ? Array(receiptCopies(order)).fill('full') : [];
  if (kitchen && readSetting('global_auto_print_kitchen')) papers.push('kitchen');
  addToOutbox(order, papers);
}

/** On demand, again and again. If this paper still waits to print by itself, this is it. */
export async function printOrder(orderId: number, paper: OrderPaper): Promise<void> {
  const order = orderId ? getOrder(orderId) : null;
  if (!order) throw new Refusal('Order not found', { code: 'order_not_found' });
  await printerService.printOrder(order, paper, () => {
    db.delete(outbox)
      .where(and(eq(outbox.orderId, orderId), eq(outbox.kind, paper), isNull(outbox.startedAt)))
      .run();
    return true;
  });
}

const PAPER_NAMES: Record<OrderPaper, string> = { full: 'cupom', kitchen: 'cozinha' };
const MOST_NAMED = 4;

const isPaper = ({ kind }: OutboxEntry): boolean => (ORDER_PAPERS as readonly string[]).includes(kind);

/** What was cooked from the screen meanwhile must not be cooked again. */
const isStillUseful = (kind: OutboxKind, { id, status }: Order): boolean =>
  kind === 'kitchen' ? isStillToPrepare(id) : !isFinalStatus(status);

const printing: OutboxHandler = {
  queueOf: ({ kind }) => printerService.printerOf(kind as OrderPaper),
  // What is handed over at once still gets its receipt; what a printer held up may be of no use any more.
  isStillWanted: ({ kind, attempts, notedAt }, order) =>
    order.status !== 'cancelled' && !wasDueLongAgo(order, notedAt) && (attempts === 0 || isStillUseful(kind, order)),
  async process(entry, { id }) {
    if (entry.startedAt) return notify([entry], 'O ZarnFood fechou durante a impressão. Confira o papel.');
    try {
      await printerService.printOnce(getOrder(id)!, entry.kind as OrderPaper, () =>
        // Somebody may have printed it by hand meanwhile.
        markStarted(entry, Date.now()),
      );
    } catch (error) {
      // Whoever finds half a paper prints it again: two whole tickets would be cooked twice.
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
    notify(heldUp, `${textFor(error)} Sai sozinho quando ela voltar.`);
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
