import { join } from 'node:path';

import { afterCommit, db, transaction } from '@main/db';
import { announce } from '@main/events';
import { documentsFolder, openPath } from '@main/shell/system';
import { Refusal } from '@main/utils/errors';
import { readInput } from '@main/utils/read-input';
import type { StatementExport } from '@shared/channels/financial';
import { cashMovements, orders } from '@shared/db/schema';
import { statementExport } from '@shared/schemas/finance';
import type { CashSession, Order } from '@shared/types/records';
import { and, desc, eq, isNull, or } from 'drizzle-orm';

import { writeExport } from './exported-files';
import { deleteCategory, getOrCreateCategory, listCategories, upsertCategory } from './finance/categories';
import { getEntries } from './finance/entries';
import { bookPayout, type PayoutConfig } from './finance/payouts';
import { deleteRecord, getRecordItems, upsertRecord } from './finance/records';
import { PAID_AT_NINEFOOD } from './finance/sales';
import { statementPage } from './finance/statement-page';
import { loggerService } from './logger.service';

/** Wraps a function that changes the books, so that other screens showing them reload after the change. */
const withAnnouncement =
  <Args extends unknown[]>(write: (...args: Args) => void) =>
  (...args: Args): void => {
    write(...args);
    afterCommit(() => announce('financial:updated', null));
  };

/** The restaurant's books: income and expenses, their categories, and the marketplaces' payouts. */
export class FinancialService {
  readonly getOrCreateCategory = getOrCreateCategory;
  readonly listCategories = listCategories;
  readonly upsertCategory = withAnnouncement(upsertCategory);
  readonly deleteCategory = withAnnouncement(deleteCategory);

  readonly getEntries = getEntries;
  readonly getRecordItems = getRecordItems;
  readonly upsertRecord = withAnnouncement(upsertRecord);
  readonly deleteRecord = withAnnouncement(deleteRecord);

  /**
   * Saves the income statement as a web page in the documents folder and opens it in the browser, so that staff can
   * print it.
   */
  async exportStatement(request: StatementExport): Promise<{ filePath: string; isOpen: boolean }> {
    const statement = readInput(statementExport, request);
    const filePath = join(await documentsFolder(), `DRE_${statement.startDate}_a_${statement.endDate}.html`);
    await writeExport(filePath, statementPage(statement));
    try {
      await openPath(filePath);
      return { filePath, isOpen: true };
    } catch (error) {
      loggerService.warn('Financial', 'O demonstrativo exportado não pôde ser aberto', error);
      return { filePath, isOpen: false };
    }
  }

  /**
   * Books the payout that iFood owes the restaurant for an order. Does nothing if the customer hasn't paid online.
   */
  processIFoodOnlineOrder(order: Order, config: PayoutConfig): void {
    const isAllOnline = order.paymentMethod === 'ifood_online';
    if (order.source !== 'ifood' || !(isAllOnline || order.paidOnline > 0)) return;
    const total = isAllOnline ? order.total : Math.min(order.paidOnline, order.total);
    attempt('Erro ao processar repasse do pedido iFood', () => {
      const record = bookPayout({ ...order, total }, config, { integrationId: 'ifood', name: 'iFood' });
      if (record) loggerService.info('Financial', `Pedido #${order.id} lançado no repasse iFood #${record}`);
    });
  }

  processNinefoodOnlineOrder(order: Order, config: PayoutConfig): void {
    if (order.source !== '99food' || !PAID_AT_NINEFOOD.includes(order.paymentMethod ?? '')) return;
    attempt('Erro ao processar repasse do pedido 99Food', () => {
      const record = bookPayout(order, config, { integrationId: 'ninefood', name: '99Food' });
      if (record) loggerService.info('Financial', `Pedido #${order.id} lançado no repasse 99Food #${record}`);
    });
  }

  /**
   * Records iFood's refund to a customer as a withdrawal in the cash session, unless it is already recorded. `orderId`
   * is iFood's id.
   */
  launchRefundAsCashout(
    orderId: string,
    amount: number,
    session: Pick<CashSession, 'id'>,
    disputeId: string | null = null,
  ): void {
    attempt('Erro ao lançar reembolso', () => {
      const order = db.select({ id: orders.id }).from(orders).where(eq(orders.externalId, orderId)).get();
      if (!order) throw new Refusal('Pedido não encontrado');
      const booked = findBookedRefund(order.id, amount, disputeId);
      if (booked) {
        if (disputeId) db.update(cashMovements).set({ disputeId }).where(eq(cashMovements.id, booked.id)).run();
        return;
      }
      db.insert(cashMovements)
        .values({
          sessionId: session.id,
          type: 'cashout',
          amount,
          paymentMethod: 'ifood_online',
          description: `Reembolso iFood - Pedido #${orderId.slice(0, 8)}`,
          orderId: order.id,
          disputeId,
          categoryId: getOrCreateCategory('Reembolso iFood', 'expense'),
          createdBy: 'Sistema',
        })
        .run();
      loggerService.info(
        'Financial',
        `Reembolso de R$ ${amount.toFixed(2)} do pedido ${orderId} no caixa #${session.id}`,
      );
    });
  }
}

const findBookedRefund = (orderId: number, amount: number, disputeId: string | null) =>
  db
    .select({ id: cashMovements.id })
    .from(cashMovements)
    .where(
      and(
        eq(cashMovements.orderId, orderId),
        eq(cashMovements.type, 'cashout'),
        eq(cashMovements.paymentMethod, 'ifood_online'),
        eq(cashMovements.amount, amount),
        disputeId ? or(eq(cashMovements.disputeId, disputeId), isNull(cashMovements.disputeId)) : undefined,
      ),
    )
    .orderBy(desc(cashMovements.disputeId)) // nulls come last: prefer a refund that has a dispute's id
    .get();

/** Runs `book` in a transaction. If it fails, the error is only logged, so that the order is still processed. */
function attempt(failure: string, book: () => void): void {
  try {
    transaction(book);
  } catch (error) {
    loggerService.error('Financial', failure, error);
  }
}

export const financialService = new FinancialService();
