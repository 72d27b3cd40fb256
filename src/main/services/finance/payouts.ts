import { db, transaction } from '@main/db';
import { financialRecordItems, financialRecords } from '@shared/db/schema';
import type { Order } from '@shared/types/records';
import { dayOf, formatDay, parseUtc, startOfDay } from '@shared/utils/dates';
import { and, eq, ne, sql } from 'drizzle-orm';

import { getOrCreateCategory } from './categories';

/** Says when a marketplace passes on the money that customers paid online, and which fees it deducts. */
export interface PayoutConfig {
  /** '1_week' means a payout after one week, any other value after four weeks. */
  payoutPlan: string;
  commissionFeePercent: number;
  onlinePaymentFeePercent: number;
  /** True if the restaurant is paid earlier, after `anticipationDays`, for an extra fee. */
  anticipationEnabled: boolean;
  anticipationDays: number;
  anticipationFeePercent: number;
}

interface Platform {
  integrationId: 'ifood' | 'ninefood';
  name: string;
}

const WEDNESDAY = 3;

/** Matches payouts that can still be changed, because the restaurant hasn't received the money yet. */
const isOpen = ne(financialRecords.status, 'paid');

export function bookPayout(
  order: Pick<Order, 'id' | 'createdAt' | 'total'>,
  config: PayoutConfig,
  platform: Platform,
): number | undefined {
  return transaction(() => {
    if (isBooked(order.id)) return undefined;
    const recordId = findOrCreateRecord(platform, dueDateOf(parseUtc(order.createdAt), config));
    const line = splitAmount(order.total, config);
    db.insert(financialRecordItems)
      .values({ recordId, orderId: order.id, ...line })
      .run();
    addToRecord(recordId, line);
    return recordId;
  });
}

/** Lowers an order's amount in its payout to `total` after a refund. After a cancellation, `total` is 0. */
export function lowerPayout(orderId: number, total: number): void {
  transaction(() => {
    const line = db
      .select({ item: financialRecordItems })
      .from(financialRecordItems)
      .innerJoin(financialRecords, eq(financialRecords.id, financialRecordItems.recordId))
      .where(and(eq(financialRecordItems.orderId, orderId), isOpen))
      .get()?.item;
    if (!line) return;
    const { id, recordId, grossAmount, commissionFee, onlinePaymentFee, anticipationFee, netAmount } = line;
    const isOfLine = eq(financialRecordItems.id, id);
    const refund = Math.max(0, grossAmount - total);
    const kept = 1 - refund / grossAmount;
    if (!(kept > 0)) {
      db.delete(financialRecordItems).where(isOfLine).run();
      addToRecord(recordId, { grossAmount: -grossAmount, netAmount: -netAmount });
      return;
    }
    const rest = {
      grossAmount: grossAmount - refund,
      commissionFee: commissionFee * kept,
      onlinePaymentFee: onlinePaymentFee * kept,
      anticipationFee: anticipationFee * kept,
      netAmount: netAmount * kept,
    };
    db.update(financialRecordItems).set(rest).where(isOfLine).run();
    addToRecord(recordId, { grossAmount: -refund, netAmount: rest.netAmount - netAmount });
  });
}

function addToRecord(recordId: number, { grossAmount, netAmount }: { grossAmount: number; netAmount: number }): void {
  db.update(financialRecords)
    .set({
      amount: sql`${financialRecords.amount} + ${grossAmount}`,
      netAmount: sql`${financialRecords.netAmount} + ${netAmount}`,
      updatedAt: new Date().toISOString(),
    })
    .where(eq(financialRecords.id, recordId))
    .run();
}

const isBooked = (orderId: number): boolean =>
  db
    .select({ id: financialRecordItems.id })
    .from(financialRecordItems)
    .where(eq(financialRecordItems.orderId, orderId))
    .get() !== undefined;

/** Payouts come on Wednesdays. If the restaurant pays a fee to get its money sooner, they may come on any day. */
function dueDateOf(ordered: Date, { anticipationEnabled, anticipationDays, payoutPlan }: PayoutConfig): Date {
  const wait = payoutPlan === '1_week' ? 7 : 28;
  const due = startOfDay(dayOf(ordered), anticipationEnabled ? anticipationDays : wait);
  if (Number.isNaN(due.getTime())) throw new Error('A data do repasse não pode ser calculada');
  while (!anticipationEnabled && due.getDay() !== WEDNESDAY) due.setDate(due.getDate() + 1);
  return due;
}

function findOrCreateRecord({ integrationId, name }: Platform, due: Date): number {
  const dueDate = dayOf(due);
  const isThisPayout = and(
    eq(financialRecords.type, 'receivable'),
    eq(financialRecords.integrationId, integrationId),
    eq(financialRecords.dueDate, dueDate),
    isOpen,
  );
  const categoryId = getOrCreateCategory(`Receita ${name}`, 'revenue');
  const known = db.select({ id: financialRecords.id }).from(financialRecords).where(isThisPayout).get();
  if (known) return known.id;
  return db
    .insert(financialRecords)
    .values({
      type: 'receivable',
      description: `Repasse ${name} - Venc. ${formatDay(dueDate)}`,
      amount: 0,
      netAmount: 0,
      dueDate,
      categoryId,
      integrationId,
    })
    .returning({ id: financialRecords.id })
    .get().id;
}

/** Calculates an order's fees. They aren't rounded, because the marketplace rounds only the sum of the whole payout. */
function splitAmount(grossAmount: number, config: PayoutConfig) {
  const commissionFee = (grossAmount * config.commissionFeePercent) / 100;
  const onlinePaymentFee = (grossAmount * config.onlinePaymentFeePercent) / 100;
  const left = grossAmount - commissionFee - onlinePaymentFee;
  const anticipationFee = config.anticipationEnabled ? (left * config.anticipationFeePercent) / 100 : 0;
  return { grossAmount, commissionFee, onlinePaymentFee, anticipationFee, netAmount: left - anticipationFee };
}
