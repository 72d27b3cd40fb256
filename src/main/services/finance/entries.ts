/*
 * Joins stored financial records, categorised register withdrawals and sales paid to the
 * restaurant into one page of entries with their sums. `getEntries` obtains an `Origin` for each
 * of the three, with finished sums and a `list` function that reads rows only on demand. The sums
 * feed `statementOf` and `balanceOf`, while `listFrom` uses the counts to find out which lists the
 * page touches. The order of the origins is therefore also the order of the entries.
 */
import { reader } from '@main/db/reader';
import { readInput } from '@main/utils/read-input';
import type {
  CashExpenseEntry,
  EntriesRequest,
  FinancialEntries,
  FinancialEntry,
  SaleEntry,
} from '@shared/channels/financial';
import { cashMovements, financialRecordItems, financialRecords, orders } from '@shared/db/schema';
import { entriesRequest } from '@shared/schemas/finance';
import type { FinancialRecord } from '@shared/types/records';
import { dayOf, parseUtc, startOfDay } from '@shared/utils/dates';
import { roundToCents } from '@shared/utils/money';
import { paymentMethodLabel } from '@shared/utils/payment-methods';
import { and, asc, count, desc, eq, gt, gte, isNotNull, lte, notExists, type SQL, sql } from 'drizzle-orm';

import { getOrCreateCategory, listCategories } from './categories';
import { isWithin, type Period } from './period';
import {
  amountPaidToMarketplace,
  countOf,
  isReceived,
  isReceivedByRestaurant,
  amountPaidWithMethod,
  sumOf,
} from './sales';
import { balanceOf, type EntrySum, statementOf } from './statement';

/** One of three lists that make up the books: payables and receivables, expenses paid from the register, or sales. */
interface Origin {
  /**
   * Covers entries of every status. The requested status narrows only what is counted and listed.
   */
  sums: EntrySum[];
  /**
   * Must match the rows that `list` can page through, or later lists would start at a wrong
   * offset. At 0, `listFrom` doesn't call `list`.
   */
  count: number;
  list: (limit: number, offset: number) => PromiseLike<FinancialEntry[]>;
}

export async function getEntries(request: EntriesRequest = {}): Promise<FinancialEntries> {
  const { startDate, endDate, status, limit = Infinity, offset } = readInput(entriesRequest, request);
  // A `Period` excludes its end, so `end` is the start of the following day. An `endDate` of
  // 2024-01-31 gives the start of February 1, which keeps the whole 31st.
  const period = {
    start: startDate ? startOfDay(startDate) : undefined,
    end: endDate ? startOfDay(endDate, 1) : undefined,
  };
  // Without any date, only stored records are read, whatever their due day. One date is enough for
  // the other sources; the period is then open on the other side.
  const hasPeriod = startDate || endDate;
  // Sales and expenses from the register are always paid, so a request for another status doesn't list them.
  const isListed = !status || status === 'paid';
  const [stored, expenses, sales, withoutPayout] = await Promise.all([
    storedRecords(
      and(startDate ? gte(dueDay, startDate) : undefined, endDate ? lte(dueDay, endDate) : undefined),
      status,
    ),
    hasPeriod ? cashExpenses(period, isListed) : NOTHING,
    hasPeriod ? directSales(period, isListed) : NOTHING,
    hasPeriod ? salesWithoutPayout(period) : [],
  ]);
  const origins = [stored, expenses, sales];
  const sums = origins.flatMap((origin) => origin.sums);
  return {
    records: await listFrom(origins, limit, offset),
    dreData: statementOf(sums, listCategories()),
    totals: balanceOf(sums),
    withoutPayout,
    debug: {
      startDate: request.startDate,
      endDate: request.endDate,
      fromDb: stored.count,
      fromCash: expenses.count,
      fromOrders: sales.count,
    },
  };
}

const NOTHING: Origin = { sums: [], count: 0, list: async () => [] };

/** Reads one page from all sources, as if their lists were joined into one. */
async function listFrom(origins: Origin[], limit: number, offset: number): Promise<FinancialEntry[]> {
  let entries: FinancialEntry[] = [];
  for (const { count: length, list } of origins) {
    // With counts 5, 3 and 4, limit 4 and offset 6, the first list yields min(4, -1) and is
    // skipped, leaving offset 1. The second gives min(4, 2) = 2 rows from offset 1, and the third
    // gives the last 2 from offset 0. An infinite limit never reaches a query, because the list's
    // length caps it.
    const wanted = Math.min(limit - entries.length, length - offset);
    if (wanted > 0) entries = entries.concat(await list(wanted, offset));
    offset = Math.max(0, offset - length);
  }
  return entries;
}

/**
 * Keeps only the day of a due date, so that comparing it with `endDate` as text also includes due
 * dates that carry a time on that day.
 */
const dueDay = sql<string>`substr(${financialRecords.dueDate}, 1, 10)`;
const { amount, netAmount } = financialRecords;

/**
 * Rounds each amount to cents before it is added up, so that the total is the sum of the rounded amounts on the screen.
 */
const inCents = (value: SQL): SQL => sql`round(${value}, 2)`;

async function storedRecords(isDue: SQL | undefined, status: FinancialRecord['status'] | undefined): Promise<Origin> {
  const isListed = status ? eq(financialRecords.status, status) : undefined;
  const { type, categoryId } = financialRecords;
  // The status is a filter on `count` and not part of `where`, so the sums still cover all
  // statuses. If a group has 3 paid and 2 pending records, a request for paid ones counts 3 but
  // sums 5. A record with amount 50 and net amount 0 adds 0 to `net` and 50 to `netOrGross`.
  const groups = await reader
    .select({
      type,
      categoryId,
      net: sumOf(inCents(sql`${netAmount}`)),
      netOrGross: sumOf(inCents(sql`ifnull(nullif(${netAmount}, 0), ${amount})`)),
      count: countOf(isListed ?? sql`true`),
    })
    .from(financialRecords)
    .where(isDue)
    .groupBy(type, categoryId);
  return {
    sums: groups,
    count: groups.reduce((sum, group) => sum + group.count, 0),
    // The id breaks ties between equal due days. Without it, a record could appear on two pages or
    // on none.
    list: (limit, offset) =>
      reader
        .select()
        .from(financialRecords)
        .where(and(isDue, isListed))
        .orderBy(desc(dueDay), asc(financialRecords.id))
        .limit(limit)
        .offset(offset),
  };
}

/** Expenses paid from the register: withdrawals that have a category. */
async function cashExpenses(period: Partial<Period>, isListed: boolean): Promise<Origin> {
  const { id, description, amount: spent, categoryId, createdAt } = cashMovements;
  const isExpense = and(
    eq(cashMovements.type, 'cashout'),
    isNotNull(categoryId),
    eq(cashMovements.cancelled, false),
    isWithin(period, createdAt),
  );
  const groups = await reader
    .select({ categoryId, total: sumOf(spent), count: count() })
    .from(cashMovements)
    .where(isExpense)
    .groupBy(categoryId);
  return {
    sums: groups.map((group) => ({ ...group, type: 'payable', net: group.total, netOrGross: group.total })),
    count: isListed ? groups.reduce((sum, group) => sum + group.count, 0) : 0,
    list: async (limit, offset) => {
      const rows = await reader
        .select({ id, description, amount: spent, categoryId, createdAt })
        .from(cashMovements)
        .where(isExpense)
        .orderBy(asc(id))
        .limit(limit)
        .offset(offset);
      // The prefix keeps these ids apart from the numeric ids of stored records. As strings, they
      // are also refused by `upsertRecord` and `deleteRecord`.
      return rows.map((row): CashExpenseEntry => ({
        ...paidEntry(row.amount, row.createdAt),
        id: `cm_${row.id}`,
        type: 'payable',
        description: row.description || 'Despesa de caixa',
        categoryId: row.categoryId,
        fromCash: true,
      }));
    },
  };
}

async function directSales(period: Partial<Period>, isListed: boolean): Promise<Origin> {
  const { id, paymentMethod, createdAt } = orders;
  // Orders paid partly online count here with the rest only. Of a total of 100 with 30 paid
  // online, 70 is a sale here, and the 30 belongs to `amountPaidToMarketplace`.
  const isEntry = and(isWithin(period, createdAt), isReceivedByRestaurant);
  const [sold] = await reader
    .select({ total: sumOf(amountPaidWithMethod), count: count() })
    .from(orders)
    .where(isEntry);
  // Returns before the category is requested, so a period without sales doesn't create one.
  if (!sold?.count) return NOTHING;
  const categoryId = getOrCreateCategory('Vendas PDV / Caixa', 'revenue');
  return {
    sums: [{ type: 'receivable', categoryId, net: sold.total, netOrGross: sold.total }],
    count: isListed ? sold.count : 0,
    list: async (limit, offset) => {
      const rows = await reader
        .select({ id, paymentMethod, total: amountPaidWithMethod.mapWith(roundToCents), createdAt })
        .from(orders)
        .where(isEntry)
        .orderBy(asc(id))
        .limit(limit)
        .offset(offset);
      return rows.map((row): SaleEntry => ({
        ...paidEntry(row.total, row.createdAt),
        id: `ord_${row.id}`,
        type: 'receivable',
        description: `Venda PDV #${row.id} (${paymentMethodLabel(row.paymentMethod, 'Outro')})`,
        categoryId,
        fromOrders: true,
      }));
    },
  };
}

/**
 * Adds up each marketplace's online payments that have no booked payout, for example because staff switched off the
 * booking of payouts.
 */
const salesWithoutPayout = (period: Partial<Period>): PromiseLike<FinancialEntries['withoutPayout']> =>
  reader
    .select({ source: orders.source, total: sumOf(amountPaidToMarketplace) })
    .from(orders)
    .where(
      and(
        isWithin(period, orders.createdAt),
        isReceived,
        eq(orders.status, 'delivered'),
        gt(amountPaidToMarketplace, 0),
        notExists(
          reader
            .select({ id: financialRecordItems.id })
            .from(financialRecordItems)
            .where(eq(financialRecordItems.orderId, orders.id)),
        ),
      ),
    )
    .groupBy(orders.source);

/**
 * No fee is deducted from these entries, so the net amount equals the amount. Callers spread this
 * first and then add the fields of their own source.
 */
const paidEntry = (value: number, createdAt: string) => ({
  amount: value,
  netAmount: value,
  dueDate: dayOf(parseUtc(createdAt)),
  status: 'paid' as const,
  integrationId: null,
});
