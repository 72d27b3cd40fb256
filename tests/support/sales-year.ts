import { readFileSync } from 'node:fs';

import { sqlite, transaction } from '@main/db';
import { cashierService } from '@main/services/cashier.service';
import { financialService } from '@main/services/financial.service';
import { reportsService } from '@main/services/reports.service';
import type { Order } from '@shared/types/records';
import { dayOf, startOfDay, toSqlUtc } from '@shared/utils/dates';
import { sumMoney } from '@shared/utils/money';
import { storedOrder } from '@tests/support/selling';

import { seededChance } from './chance';

type Row = Record<string, string | number | null>;
type Kind = Pick<Order, 'source' | 'orderType' | 'paymentStatus'> & { methods: (string | null)[]; inParts?: true };

/**
 * The kinds of orders, with the payment methods of each. Kinds are picked at random: one listed twice comes twice as
 * often.
 */
const KINDS: Kind[] = [
  { source: 'counter', orderType: 'pickup', paymentStatus: 'paid', methods: ['cash', 'pix', 'credit', 'debit'] },
  {
    source: 'counter',
    orderType: 'pickup',
    paymentStatus: 'paid',
    methods: ['cash', 'pix', 'voucher', null, 'pending'],
  },
  { source: 'counter', orderType: 'table', paymentStatus: 'paid', methods: ['cash', 'pix', 'credit'] },
  { source: 'counter', orderType: 'table', paymentStatus: 'paid', methods: ['cash', 'pix', 'credit'], inParts: true },
  { source: 'counter', orderType: 'table', paymentStatus: 'pending', methods: [null] },
  { source: 'manual', orderType: 'delivery', paymentStatus: 'paid', methods: ['cash', 'card_delivery'] },
  { source: 'whatsapp', orderType: 'delivery', paymentStatus: 'paid', methods: ['pix', 'cash'] },
  { source: 'whatsapp', orderType: 'delivery', paymentStatus: 'pending', methods: ['pix', 'cash'] },
  { source: 'cardapio', orderType: 'delivery', paymentStatus: 'paid', methods: ['pix', 'credit'] },
  { source: 'ifood', orderType: 'delivery', paymentStatus: 'paid', methods: ['ifood_online'] },
  { source: 'ifood', orderType: 'delivery', paymentStatus: 'paid', methods: ['ifood_online', 'ifood_voucher', 'cash'] },
  { source: 'ifood', orderType: 'delivery', paymentStatus: 'pending', methods: ['dinheiro'] },
  {
    source: '99food',
    orderType: 'delivery',
    paymentStatus: 'paid',
    methods: ['99food_online', 'carteira (DiDi Wallet)'],
  },
];

const PAYOUT_PLAN = {
  payoutPlan: '1_week',
  commissionFeePercent: 12,
  onlinePaymentFeePercent: 3.2,
  anticipationEnabled: false,
  anticipationDays: 1,
  anticipationFeePercent: 1.5,
};
const HOUR = 3_600_000;

/**
 * Fills an empty database with a year of orders. They include cases that are easy to count wrongly: sales in the
 * seconds around midnight, register shifts that end on the next day, tables that pay in parts, cancellations, payouts,
 * refunds.
 */
export function storeSalesYear(year: number, orderCount: number): void {
  const chance = seededChance(year);
  const pick = <Choice>(choices: Choice[]): Choice => choices[Math.floor(chance() * choices.length)]!;
  const cents = (most: number) => Math.ceil(chance() * most * 100) / 100;
  const start = startOfDay(`${year}-01-01`);
  const length = startOfDay(`${year + 1}-01-01`).getTime() - start.getTime();

  transaction(() => {
    insert('customers', { name: 'Bia', phone: '1', created_at: `${year - 1}-12-01 12:00:00` });
    insert('waiters', { name: 'Davi', pin: '' });
    insert('cash_categories', { name: 'Vales' });
    const sessions = openSessions(year);
    for (let number = 0; number < orderCount; number++) {
      const instant = momentOf(new Date(start.getTime() + (length * number) / orderCount), chance());
      const { methods, inParts, source, orderType, paymentStatus } = pick(KINDS);
      const method = pick(methods);
      const total = cents(200);
      const isCancelled = chance() < 0.05;
      const order = {
        source,
        order_type: orderType,
        payment_status: paymentStatus,
        payment_method: method,
        status: isCancelled ? 'cancelled' : 'delivered',
        cancel_reason: isCancelled ? pick(['Demorou', 'Desistiu', null]) : null,
        subtotal: total,
        total,
        customer_id: pick([1, null]),
        waiter_id: pick([1, null]),
        cash_session_id: sessions.get(dayOf(new Date(instant.getTime() - 10 * HOUR))) ?? 1,
        created_at: number % 2 ? instant.toISOString() : toSqlUtc(instant),
        confirmed_at: toSqlUtc(instant),
        ready_at: toSqlUtc(new Date(instant.getTime() + cents(20) * 60_000)),
        external_id: `pedido-${number}`,
      };
      if (inParts && !isCancelled) storeTableInParts(order, total, pick(methods));
      else storeOrder(order, total);
      const id = lastOrder();
      if (!isCancelled && chance() < 0.9) bookOnlineSale(id, source, chance() < 0.02 ? order : undefined);
    }
  });
}

/** Adds a register shift for each day, from ten in the morning until ten on the next day. Returns their ids by day. */
function openSessions(year: number): Map<string, number> {
  const sessions = new Map<string, number>();
  for (let day = startOfDay(`${year}-01-01`); day.getFullYear() === year; day = startOfDay(dayOf(day), 1)) {
    const openedAt = toSqlUtc(new Date(day.getTime() + 10 * HOUR));
    const id = insert('cash_sessions', { status: 'closed', opened_by: 'Ana', opened_at: openedAt, initial_float: 100 });
    const movement = { session_id: id, amount: 12.34, category_id: 1, created_at: openedAt };
    insert('cash_movements', { ...movement, type: 'cashout' });
    insert('cash_movements', { ...movement, type: 'cashout', cancelled: 1 });
    insert('cash_movements', { ...movement, type: 'cashin', category_id: null });
    sessions.set(dayOf(day), id);
  }
  return sessions;
}

/**
 * Returns the time of an order. One order in ten is moved to midnight or to the second before it. The others keep their
 * time.
 */
function momentOf(evenly: Date, chance: number): Date {
  if (chance > 0.1) return new Date(Math.floor(evenly.getTime() / 1000) * 1000);
  return new Date(startOfDay(dayOf(evenly)).getTime() + (chance > 0.05 ? 0 : 24 * HOUR - 1000));
}

function storeOrder(order: Row, amount: number): void {
  const id = insert('orders', order);
  insert('order_items', { order_id: id, product_name: `Prato ${id % 60}`, unit_price: amount, subtotal: amount });
}

/**
 * Stores a table's order that was paid in two parts, as the program does: its own total is 0, and two payments hold the
 * money.
 */
function storeTableInParts(order: Row, total: number, otherMethod: string | null): void {
  const first = Math.floor(total * 50) / 100;
  const payment = { ...order, is_bill_payment: 1 };
  storeOrder({ ...order, total: 0, subtotal: 0, payment_method: null }, total);
  storeOrder({ ...payment, total: first }, first);
  storeOrder(
    { ...payment, total: Math.round((total - first) * 100) / 100, payment_method: otherMethod },
    total - first,
  );
}

function bookOnlineSale(id: number, source: Order['source'], refunded: Row | undefined): void {
  if (source === 'ifood') financialService.processIFoodOnlineOrder(storedOrder(id), PAYOUT_PLAN);
  if (source === '99food') financialService.processNinefoodOnlineOrder(storedOrder(id), PAYOUT_PLAN);
  if (source !== 'ifood' || !refunded) return;
  financialService.launchRefundAsCashout(String(refunded.external_id), 1.01, { id: Number(refunded.cash_session_id) });
  sqlite.prepare('UPDATE cash_movements SET created_at = ? WHERE order_id = ?').run(refunded.created_at, id);
}

const lastOrder = (): number => sqlite.prepare<[], number>('SELECT max(id) FROM orders').pluck().get()!;

const inserts = new Map<string, ReturnType<typeof sqlite.prepare>>();

function insert(table: string, row: Row): number {
  const names = Object.keys(row);
  const text = `INSERT INTO ${table} (${names.join()}) VALUES (${names.map((name) => `@${name}`).join()})`;
  if (!inserts.has(text)) inserts.set(text, sqlite.prepare(text));
  return Number(inserts.get(text)!.run(row).lastInsertRowid);
}

type Figures = Record<string, unknown>;

/**
 * Counts the year's money twice: `read` as the program's reports show it, and `counted` in whole cents by separate SQL
 * queries. They share no code, not even for dates, so that they can't have the same fault.
 */
export async function countSalesYear(year: number): Promise<{ read: Figures; counted: Figures }> {
  const read: Figures = {};
  const counted: Figures = {};
  const whole = { startDate: `${year}-01-01`, endDate: `${year}-12-31` };
  registerCalendar();

  const days = await reportsService.salesByPeriod(whole);
  read.days = Object.fromEntries(days.map(({ date, revenue, orderCount }) => [date, [asCents(revenue), orderCount]]));
  counted.days = Object.fromEntries(
    rows(
      `SELECT day_here(created_at), ${CENTS}, sum(is_bill_payment = 0) FROM orders WHERE status <> 'cancelled' GROUP BY 1`,
    ).map(([day, ...sums]) => [day, sums]),
  );

  for (let month = 1; month <= 12; month++) {
    const name = `${year}-${String(month).padStart(2, '0')}`;
    const period = { startDate: `${name}-01`, endDate: dayOf(new Date(year, month, 0)) };
    const ofMonth = `substr(day_here(created_at), 1, 7) = '${name}'`;

    const { payments, cancelled } = await reportsService.cashierCheck(period);
    read[`${name} received`] = Object.fromEntries(payments.map(({ method, total }) => [method, asCents(total)]));
    counted[`${name} received`] = Object.fromEntries(
      rows(`SELECT payment_method, ${CENTS} FROM orders WHERE ${RECEIVED} AND ${ofMonth} GROUP BY 1`),
    );
    read[`${name} cancelled`] = [asCents(cancelled.total), cancelled.count];
    counted[`${name} cancelled`] = rows(
      `SELECT ${CENTS}, count(*) FROM orders WHERE status = 'cancelled' AND ${ofMonth}`,
    )[0];

    const { totals, dreData } = await financialService.getEntries({ ...period, limit: 0 });
    read[`${name} statement`] = [totals.totalReceivables, dreData.totalRevenues, totals.totalPayables].map(asCents);
    const payouts = one(
      `SELECT ifnull(sum(round(net_amount * 100)), 0) FROM financial_records WHERE due_date LIKE '${name}%'`,
    );
    const sales = one(`SELECT ${CENTS} FROM orders WHERE ${RECEIVED} AND ${ofMonth} AND NOT ${PAID_THERE}`);
    const expenses = one(
      `SELECT sum(round(amount * 100)) FROM cash_movements WHERE type = 'cashout' AND NOT cancelled AND ${ofMonth}`,
    );
    counted[`${name} statement`] = [payouts + sales, payouts + sales, expenses];
  }

  const sessions = rows('SELECT id FROM cash_sessions').map(([id]) => cashierService.getSessionTotals(Number(id)));
  read.sessions = Object.fromEntries(sessions.map(({ session, totalSales }) => [session.id, asCents(totalSales)]));
  counted.sessions = Object.fromEntries(
    rows(`SELECT cash_sessions.id, ifnull(${CENTS}, 0) FROM cash_sessions
      LEFT JOIN orders ON cash_session_id = cash_sessions.id AND orders.${RECEIVED} GROUP BY 1`),
  );

  const [waiter] = await reportsService.waiterStats(whole);
  const products = await reportsService.topProducts({ ...whole, limit: 100 });
  read.whole = [waiter!.totalRevenue, sumMoney(products.map(({ revenue }) => revenue)), await exportedTotal(whole)].map(
    asCents,
  );
  counted.whole = [
    one(`SELECT ${CENTS} FROM orders WHERE status <> 'cancelled' AND waiter_id IS NOT NULL`),
    one(`SELECT sum(round(order_items.subtotal * 100)) FROM order_items JOIN orders ON orders.id = order_id
      WHERE status <> 'cancelled' AND is_bill_payment = 0`),
    one(`SELECT ${CENTS} FROM orders WHERE status <> 'cancelled'`),
  ];

  // Each received amount is in the books once: as a sale, in a marketplace's payout, or as still to be paid out.
  const inPayouts = one('SELECT sum(round(amount * 100)) FROM financial_records');
  const { dreData, withoutPayout } = await financialService.getEntries({ ...whole, limit: 0 });
  const sold = dreData.revenues.find(({ name }) => name === 'Vendas PDV / Caixa')!.total;
  read.books = asCents(sold) + inPayouts + asCents(sumMoney(withoutPayout.map(({ total }) => total)));
  counted.books = one(`SELECT ${CENTS} FROM orders WHERE ${RECEIVED}`);
  return { read, counted };
}

const CENTS = 'sum(CAST(round(total * 100) AS INTEGER))';
const RECEIVED = `status <> 'cancelled' AND payment_status = 'paid' AND payment_method <> 'pending'`;
const PAID_THERE = "payment_method IN ('ifood_online', '99food_online', 'carteira (DiDi Wallet)')";

const rows = (query: string): (string | number)[][] => sqlite.prepare(query).raw().all() as (string | number)[][];
const one = (query: string): number => Number(rows(query)[0]![0]);
const asCents = (reais: number): number => Math.round(reais * 100);

/** Returns the sum of the column "total" in the exported CSV file, without cancelled orders. */
async function exportedTotal(period: { startDate: string; endDate: string }): Promise<number> {
  const [header, ...lines] = readFileSync(await reportsService.exportCsv({ ...period, type: 'vendas' }), 'utf8').split(
    '\r\n',
  );
  const [status, total] = ['status', 'total'].map((name) => header!.split(',').indexOf(name)) as [number, number];
  const sold = lines.map((line) => line.split(',')).filter((fields) => fields[status] !== 'cancelled');
  return sold.reduce((sum, fields) => sum + asCents(Number(fields[total])), 0) / 100;
}

function registerCalendar(): void {
  const calendar = new Intl.DateTimeFormat('sv-SE', { dateStyle: 'short' });
  const known = new Map<string, string>();
  sqlite.function('day_here', { deterministic: true }, (stored: string) => {
    const minute = stored.slice(0, 16).replace(' ', 'T');
    if (!known.has(minute)) known.set(minute, calendar.format(new Date(`${minute}:00Z`)));
    return known.get(minute)!;
  });
}
