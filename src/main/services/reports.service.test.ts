/*
 * Checks the reports against rows in a database, calling either reportsService directly or the IPC
 * channels, as the app's screens do. Before each test the clock is set to NOW and openForSales
 * prepares the shop; most of the tests then write sales with sell, while two go through the table
 * and order services to get realistic partial payments. Expected numbers rest on the São Paulo
 * time zone, where March 10, 2026 runs from 03:00 UTC to 03:00 UTC on the next day.
 */
import { readFileSync } from 'node:fs';
import { basename } from 'node:path';

import { db, sqlite } from '@main/db';
import { ipcDispatcher } from '@main/ipc/dispatcher';
import { registerReportsHandlers } from '@main/ipc/reports.handlers';
import { cashierService } from '@main/services/cashier.service';
import { reportsService } from '@main/services/reports.service';
import { tablesService } from '@main/services/tables.service';
import * as system from '@main/shell/system';
import type { ReportType } from '@shared/channels/reports';
import { cashMovements, cashSessions, customers, orderItems, orders, waiters } from '@shared/db/schema';
import { counterSale, line, openForSales } from '@tests/support/selling';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';

import { orderService } from './order.service';

// With spy, the module keeps its real functions but records their calls, so a test can replace
// just showInFolder.
vi.mock('@main/shell/system', { spy: true });

// Dates in the tests are computed in the process's time zone. Without this line, the results would
// depend on the computer that runs them.
process.env.TZ = 'America/Sao_Paulo';
/** 22:00 on March 10 in São Paulo, and already March 11 in UTC. */
const NOW = new Date('2026-03-11T01:00:00Z');
/**
 * Both ends are inclusive local days, so this period is the whole of March 10 and no more.
 */
const TENTH = { startDate: '2026-03-10', endDate: '2026-03-10' };

// The tests that use ipcDispatcher need the handlers. Registering them once is enough, as they
// hold for the whole run.
beforeAll(registerReportsHandlers);

/**
 * Assigned anew before each test, so it can't be used while the tests are still being declared.
 */
let addProduct: Awaited<ReturnType<typeof openForSales>>['addProduct'];
beforeEach(async () => {
  // Only Date is faked. Timers keep running, so work that waits for them doesn't hang. The clock
  // is set first so that openForSales already sees NOW.
  vi.useFakeTimers({ toFake: ['Date'], now: NOW });
  ({ addProduct } = await openForSales());
});
afterEach(() => vi.useRealTimers());

/**
 * Inserts a paid and delivered counter sale of 10 straight into the table, because the order
 * service wouldn't let a test choose the creation time. The given fields are spread last and so
 * override the defaults, updatedAt included. Returns the id of the new row.
 */
function sell(createdAt: string, fields: Partial<typeof orders.$inferInsert> = {}): number {
  const paid = { source: 'counter', paymentMethod: 'cash', paymentStatus: 'paid', status: 'delivered' } as const;
  return db
    .insert(orders)
    .values({ ...paid, total: 10, createdAt, updatedAt: createdAt, ...fields })
    .returning()
    .get().id;
}

// The four valid sales lie one second before and exactly at local midnight, at both ends of March
// 10. Their totals are powers of two, so a sum tells which sales were counted: 6 can only be 2 +
// 4. The cancelled sale of 99 would stand out at once.
test('reports count a sale on the restaurant’s local date, whether its time is stored as SQL or as ISO text', async () => {
  sell('2026-03-10 02:59:59', { total: 1 }); // 23:59:59 on March 9 in São Paulo
  sell('2026-03-10T03:00:00.000Z', { total: 2 });
  sell('2026-03-11 02:59:59', { total: 4 });
  sell('2026-03-11T03:00:00.000Z', { total: 8 });
  sell('2026-03-10 15:00:00', { total: 99, status: 'cancelled' });

  // The same day, given as dates and as exact UTC times, must yield the same report.
  const dates = [TENTH, { startDate: '2026-03-10T03:00:00.000Z', endDate: '2026-03-11T02:59:59.999Z' }];
  for (const period of dates)
    expect(await reportsService.salesByPayment(period)).toMatchObject([{ total: 6, count: 2 }]);
  // March 9, 2026 is a Monday, so this period is a full week from Monday to Sunday.
  const week = { startDate: '2026-03-09', endDate: '2026-03-15' };
  expect(await reportsService.salesByPeriod(week)).toEqual([
    { date: '2026-03-09', revenue: 1, orderCount: 1, bySource: { counter: 1 } },
    { date: '2026-03-10', revenue: 6, orderCount: 2, bySource: { counter: 2 } },
    { date: '2026-03-11', revenue: 8, orderCount: 1, bySource: { counter: 1 } },
  ]);
  // These weeks are numbered one below ISO 8601, which would give W11 for March 9 to 11, 2026.
  expect(await reportsService.salesByPeriod({ ...week, groupBy: 'week' })).toMatchObject([{ date: '2026-W10' }]);
  expect(await reportsService.salesByPeriod({ ...week, groupBy: 'month' })).toMatchObject([{ date: '2026-03' }]);
  // byDayOfWeek starts with Sunday. The two sales at 23:59:59 fall on Monday and Tuesday, indexes
  // 1 and 2, and the two at midnight on Tuesday and Wednesday, indexes 2 and 3.
  const hours = await reportsService.ordersByHour(week);
  expect(hours[23]).toEqual({ hour: 23, count: 2, byDayOfWeek: [0, 1, 1, 0, 0, 0, 0] });
  expect(hours[0]).toEqual({ hour: 0, count: 2, byDayOfWeek: [0, 0, 1, 1, 0, 0, 0] });
});

// On November 4, 2018 the offset changed from UTC−3 to UTC−2, so that day lasted 23 hours, from
// 03:00 UTC to 02:00 UTC. The sales of 2 and 4 belong to it. With a fixed offset of −3, the sale
// of 8 would fall at 23:00 on the same day and make its revenue 14 instead of 6.
test('reports count a sale on its date in the restaurant’s time zone, even on the day when summer time begins', async () => {
  sell('2018-11-04 02:59:59', { total: 1 }); // 23:59:59 on November 3 in São Paulo
  sell('2018-11-04 03:00:00', { total: 2 }); // 01:00 on November 4: the hour after midnight was skipped
  sell('2018-11-05 01:59:59', { total: 4 });
  sell('2018-11-05 02:00:00', { total: 8 });
  const days = await reportsService.salesByPeriod({ startDate: '2018-11-01', endDate: '2018-11-30' });
  expect(days.map(({ date, revenue }) => [date, revenue])).toEqual([
    ['2018-11-03', 1],
    ['2018-11-04', 6],
    ['2018-11-05', 8],
  ]);
});

// Two pizzas at 40 and three beers at 10 make 110, and returning one beer leaves 100. The guests
// pay 40 by pix and then 40 + 20 = 60 in cash. The reports must still show one order of 100,
// although two payments were made for it.
test('the reports count a table’s order, its money and its products only once if the guests pay in parts', async () => {
  const [pizza, beer] = [addProduct({ name: 'Pizza', price: 40 }), addProduct({ name: 'Chope', price: 10 })];
  tablesService.create({ number: 5 });
  const table = { orderType: 'table', tableNumber: 5, paymentStatus: 'pending' } as const;
  orderService.createOrder(counterSale([line(pizza, 2), line(beer, 3)], table));
  // The items come back in the order in which they were added: the pizzas first, then the beers.
  const [pizzas, beers] = db.select().from(orderItems).all();
  // This leaves two beers to pay for, which is why the second payment below takes 2 and not 3.
  tablesService.returnItem({ orderItemId: beers!.id, quantity: 1, reason: 'Quente' });
  const payment = { tableNumber: 5, paymentMethod: 'pix' };
  tablesService.payItems({ ...payment, selectedItems: [{ orderItemId: pizzas!.id, quantityToPay: 1 }] });
  tablesService.payItems({
    ...payment,
    paymentMethod: 'cash',
    selectedItems: [
      { orderItemId: pizzas!.id, quantityToPay: 1 },
      { orderItemId: beers!.id, quantityToPay: 2 },
    ],
  });

  // The update has no condition, so it moves every row of orders to 19:00 local time on March 10,
  // whichever step wrote it.
  db.update(orders).set({ createdAt: '2026-03-10 22:00:00' }).run(); // dates set by SQLite ignore the fake clock

  expect(await reportsService.salesByPeriod(TENTH)).toMatchObject([{ revenue: 100, orderCount: 1 }]);
  expect(await reportsService.topProducts(TENTH)).toEqual([
    { productName: 'Pizza', quantity: 2, revenue: 80, percentage: 80 },
    { productName: 'Chope', quantity: 2, revenue: 20, percentage: 20 },
  ]);
  // The sales report, the cash report and the session totals must agree on these amounts, with the
  // larger total first.
  const byMethod = [
    { method: 'cash', total: 60, count: 1 },
    { method: 'pix', total: 40, count: 1 },
  ];
  expect(await reportsService.salesByPayment(TENTH)).toEqual(byMethod);
  expect(await reportsService.cashierCheck(TENTH)).toMatchObject({ payments: byMethod });
  expect(cashierService.getSessionTotals(1).salesByMethod).toEqual(byMethod);
  // The dashboard counts order lines, not pieces, so both products have 1. The tie is broken by
  // name, which puts Chope before Pizza.
  expect(await reportsService.dashboardStats()).toMatchObject({
    revenueToday: 100,
    ordersBySource: { counter: 1 },
    topProducts: [
      { name: 'Chope', count: 1 },
      { name: 'Pizza', count: 1 },
    ],
  });
});

// Each round seats two orders at the table, of 5 × 11 = 55 and 1 × 11 = 11, and pays them
// together. The first round is paid by closing the bill, the second by choosing all items, and
// either way 66 must appear as a single payment.
test('in the reports, paying several orders of a table together counts as one payment', async () => {
  const pizza = addProduct({ name: 'Pizza', price: 11 });
  tablesService.create({ number: 5 });
  const waiterId = db.insert(waiters).values({ name: 'Davi', pin: '' }).returning().get().id;
  // Adds two orders, one of them with a waiter, and returns the items of all orders still open at
  // the table. After the first bill is closed, a second call returns just the new items.
  const sit = () => {
    tablesService.addOrder({ tableNumber: 5, items: [line(pizza, 5)] });
    tablesService.addOrder({ tableNumber: 5, items: [line(pizza, 1)] }, { waiterId });
    return tablesService.openOrdersOf(5).flatMap(({ items }) => items);
  };
  sit();
  tablesService.closeBill({ tableNumber: 5, paymentMethod: 'credit' });
  const selectedItems = sit().map(({ id, quantity }) => ({ orderItemId: id, quantityToPay: quantity }));
  tablesService.payItems({ tableNumber: 5, paymentMethod: 'pix', selectedItems });
  db.update(orders).set({ createdAt: '2026-03-10 22:00:00' }).run();

  // Both methods have the same total, so the test doesn't demand a particular order of the two.
  const byMethod = expect.arrayContaining([
    { method: 'credit', total: 66, count: 1 },
    { method: 'pix', total: 66, count: 1 },
  ]);
  expect(await reportsService.salesByPayment(TENTH)).toEqual(byMethod);
  expect(cashierService.getSessionTotals(1).salesByMethod).toEqual(byMethod);
  // Payments are merged, but orders aren't: two rounds of two orders give 4, and 2 × 66 = 132.
  expect(await reportsService.salesByPeriod(TENTH)).toMatchObject([{ revenue: 132, orderCount: 4 }]);
});

// Checks both the totals of the day and the chart. Local time is three hours behind UTC, so the
// sales at 12:00 and 12:30 UTC share the bar of 09:00. The order was confirmed at 12:00:00 and
// ready at 12:10:30, and these 10.5 minutes are rounded up to 11, though one time is stored as SQL
// text and the other as ISO text.
test("the dashboard shows today's sales by hour and by where they came from, such as iFood or 99Food", async () => {
  sell('2026-03-10 12:00:00', {
    total: 50.1,
    source: 'ifood',
    confirmedAt: '2026-03-10 12:00:00',
    readyAt: '2026-03-10T12:10:30.000Z',
  });
  sell('2026-03-10 12:30:00', { total: 20.2, source: '99food' });
  sell('2026-03-09 12:00:00', { total: 30 });
  // A cancelled order brings no revenue but still counts in ordersBySource, hence the 1 for
  // whatsapp below.
  sell('2026-03-10 13:00:00', { total: 5, source: 'whatsapp', status: 'cancelled' });

  const stats = (await reportsService.dashboardStats())!;
  expect(stats).toMatchObject({
    revenueToday: 70.3,
    revenueYesterday: 30,
    ordersBySource: { whatsapp: 1, ifood: 1, counter: 0, manual: 0 },
    avgPrepTimeMin: 11,
  });
  expect(stats.chartData).toHaveLength(24);
  // An hour without sales still has its place in the chart, with zeros and without any fields for
  // sources.
  expect(stats.chartData[8]).toEqual({ hour: '08:00', totalRevenue: 0, totalOrders: 0 });
  // Each source that sold in the hour adds two fields: its number of orders and, with the suffix
  // Revenue, its money.
  expect(stats.chartData[9]).toEqual({
    hour: '09:00',
    totalRevenue: 70.3,
    totalOrders: 2,
    ifood: 1,
    ifoodRevenue: 50.1,
    '99food': 1,
    '99foodRevenue': 20.2,
  });
});

// Tests the limit from both sides: 20.98 minutes is still fine, exactly 21 is stuck. The order
// being delivered isn't stuck even after 90 minutes, yet it is active, so activeOrders is 3. All
// three were created on the day before, which shows that neither figure is limited to today.
test('the dashboard warns of orders that have been in the kitchen for 21 minutes or longer', async () => {
  const minutesAgo = (minutes: number) => new Date(NOW.getTime() - minutes * 60_000).toISOString();
  const waiting = { status: 'preparing', paymentStatus: 'pending' } as const;
  sell('2026-03-09 23:00:00', { ...waiting, updatedAt: minutesAgo(20.98) });
  const stuck = sell('2026-03-09 23:00:01', { ...waiting, updatedAt: minutesAgo(21) });
  sell('2026-03-09 23:00:02', { ...waiting, status: 'delivering', updatedAt: minutesAgo(90) });
  expect(await reportsService.dashboardStats()).toMatchObject({ activeOrders: 3, stuckOrders: [{ id: stuck }] });
});

// Bia was registered one second before March 10 began in São Paulo and Caio exactly when it began,
// so she is a returning customer and he is a new one.
test('the reports on customers, waiters and the kitchen count only the orders of the period', async () => {
  const guest = (name: string, createdAt: string) =>
    db.insert(customers).values({ name, phone: name, createdAt }).returning().get().id;
  const [old, recent] = [guest('Bia', '2026-03-10 02:59:59'), guest('Caio', '2026-03-10 03:00:00')];
  const waiterId = db.insert(waiters).values({ name: 'Davi', pin: '' }).returning().get().id;
  // Confirmed to ready takes 20 minutes. Ready to delivered takes 9.5 minutes, which the report
  // rounds to 10.
  const steps = {
    confirmedAt: '2026-03-10 15:00:00',
    readyAt: '2026-03-10 15:20:00',
    deliveredAt: '2026-03-10 15:29:30',
  };
  sell('2026-03-10 15:00:00', { customerId: recent, waiterId, total: 30, ...steps });
  sell('2026-03-10 15:00:00', { customerId: recent, waiterId, total: 10.5 });
  // Bia's only order is cancelled, yet it makes her count as returning. It adds nothing to the
  // average ticket, which is (30 + 10.5) / 2 = 20.25.
  sell('2026-03-10 15:00:00', { customerId: old, status: 'cancelled', cancelReason: 'Demorou' });
  sell('2026-03-10 15:00:00', { status: 'cancelled' });

  expect(await reportsService.customerStats(TENTH)).toEqual({
    newCustomers: 1,
    returningCustomers: 1,
    avgTicket: 20.25,
    topCustomers: [{ id: recent, name: 'Caio', spent: 40.5, orderCount: 2 }],
  });
  expect(await reportsService.waiterStats(TENTH)).toEqual([
    { waiterId, waiterName: 'Davi', totalRevenue: 40.5, ordersCount: 2, avgOrderValue: 20.25 },
  ]);
  // Two of the four orders were cancelled, so the rate is 50 percent. The cancellation without a
  // reason counts in the rate but isn't listed, and ordersBySource leaves both out.
  expect(await reportsService.operationalStats(TENTH)).toEqual({
    avgTimeByStatus: { confirmed_to_ready: 20, ready_to_delivered: 10 },
    cancellationRate: 50,
    cancellationReasons: [{ reason: 'Demorou', count: 1 }],
    ordersBySource: [{ source: 'counter', count: 2 }],
  });
});

// A difference of null means that there is no result to judge yet, so its status is pending even
// though the session is closed.
test('the report shows a cash session as exact if the counted money is wrong by only one cent', async () => {
  const close = (difference: number | null) =>
    db
      .insert(cashSessions)
      .values({ openedBy: 'Ana', status: 'closed', openedAt: NOW.toISOString(), difference })
      .run();
  [null, 0.01, -0.01, 0.02, -0.02].forEach(close);
  const { sessions } = await reportsService.cashierCheck(TENTH);
  const found = sessions.map(({ difference, differenceStatus }) => [difference, differenceStatus]);
  // All sessions were opened at the same moment, so the higher id comes first and the list is the
  // reverse of the insertion order.
  expect(found).toEqual([
    [-0.02, 'shortage'],
    [0.02, 'surplus'],
    [-0.01, 'exact'],
    [0.01, 'exact'],
    [null, 'pending'],
  ]);
});

// The first movement has no payment method and counts as cash, so only the 10.5 is a refund. The
// withdrawals include it: 20 + 10.5 = 30.5.
test('the cash report counts a refund through iFood as a withdrawal and also shows it separately', async () => {
  const session = { openedBy: 'Ana', openedAt: NOW.toISOString() };
  const { id: sessionId } = db.insert(cashSessions).values(session).returning().get();
  const cashout = { sessionId, type: 'cashout' } as const;
  db.insert(cashMovements)
    .values([
      { ...cashout, amount: 20 },
      { ...cashout, amount: 10.5, paymentMethod: 'ifood_online' },
    ])
    .run();
  const { sessions } = await reportsService.cashierCheck(TENTH);
  expect(sessions).toMatchObject([{ total_cashouts: 30.5, total_refunds: 10.5 }]);
});

// The ids deliberately don't follow the times, and one time is ISO text. Compared as plain text,
// the "T" would sort the sale of 12:00 above the others, which have a space there.
test('the next page of the order history continues after the last shown order, even if new orders came in', async () => {
  const first = sell('2026-03-10T12:00:00.000Z', { externalCustomerName: 'Dona Lúcia' });
  const last = sell('2026-03-10 14:00:00');
  const middle = sell('2026-03-10 13:00:00', { status: 'cancelled' });
  const ids = async (page = {}) => (await reportsService.orderHistory({ ...TENTH, ...page })).map(({ id }) => id);
  expect(await ids()).toEqual([last, middle, first]);
  // With this newer order on top, skipping one row would show the order "last" again. Continuing
  // after its id gives "middle" instead.
  sell('2026-03-10 15:00:00');
  expect(await ids({ after: last, limit: 1 })).toEqual([middle]);
  expect(await ids({ after: first, limit: 1 })).toEqual([]);
  expect(await reportsService.orderHistory({ ...TENTH, after: middle })).toMatchObject([
    { customerName: 'Dona Lúcia' },
  ]);
});

/** Exports a report on March 10 and returns the path of its CSV file. */
function exportCsv(type: ReportType): Promise<string> {
  // Replaces the real function, so that a test run doesn't open a window of the file manager.
  vi.mocked(system.showInFolder).mockResolvedValue();
  return reportsService.exportCsv({ ...TENTH, type });
}

test('the order history is exported as a CSV file that keeps accents, quotes and line breaks', async () => {
  sell('2026-03-10 12:00:00', { total: 45.5, notes: 'sem "cebola", já\nfrio' });
  sell('2026-03-10 13:00:00', { isAi: true, status: 'cancelled' });
  const exported = await exportCsv('historico');
  // The name holds the type of the report and the local date and time of the fake clock, 22:00 on
  // March 10.
  expect(basename(exported)).toBe('export_historico_20260310_2200.csv');
  expect(system.showInFolder).toHaveBeenCalledWith(exported);
  const text = readFileSync(exported, 'utf8');
  // Rows end with \r\n while the note contains a bare \n, so this split leaves the note in one
  // piece.
  const [header, first, second] = text.split('\r\n');
  // The file begins with a byte order mark, by which spreadsheets recognise UTF-8 and show accents
  // correctly.
  expect(header).toMatch(/^\uFEFFid,source,isAi,customerId,.*,deliveredAt,cashSessionId$/);
  // Fails when a column is added to the orders table and so gets into the export. Change the
  // number only if the new column belongs in the file.
  expect(header!.split(',')).toHaveLength(47);
  expect(first).toContain(',"sem ""cebola"", já\nfrio",');
  expect(first).toContain(',45.5,cash,paid,');
  expect(second).toMatch(/^2,counter,true,.*,cancelled,/);
  expect(text.endsWith('\n')).toBe(false);
});

// The apostrophe makes a spreadsheet treat the cell as text. The quotes within the name are
// doubled, and the field is quoted because it contains them.
test('a CSV export puts an apostrophe before a customer’s name that a spreadsheet would run as a formula', async () => {
  sell('2026-03-10 12:00:00', { externalCustomerName: '=HYPERLINK("x")' });
  expect(readFileSync(await exportCsv('historico'), 'utf8')).toContain(`,"'=HYPERLINK(""x"")",`);
});

// A leading "+" can also start a formula in a spreadsheet, so phone numbers need an exception to
// stay usable.
test('the CSV export writes a phone number that begins with "+" unchanged, without escaping it as a formula', async () => {
  sell('2026-03-10 12:00:00', { externalCustomerPhone: '+55 11 98888-7777' });
  expect(readFileSync(await exportCsv('historico'), 'utf8')).toContain(',+55 11 98888-7777,');
});

// Not even the header is written, since the export yields nothing when no customer matches.
test('a report without any rows is exported as an empty file', async () => {
  expect(readFileSync(await exportCsv('clientes'), 'utf8')).toBe('');
});

// The cast gets an unknown type past the compiler. The missing period is sent through the
// dispatcher, whose input isn't checked by the compiler.
test('an export is refused if its report doesn’t exist or its period is missing', async () => {
  await expect(exportCsv('../caixa' as 'caixa')).rejects.toThrow('não pode ser exportado');
  await expect(ipcDispatcher.dispatch('reports:exportCSV', { type: 'vendas' })).rejects.toThrow('Início do período');
});

// The sale lies on a valid day, so the empty answers come from the missing, incomplete or
// unreadable period and not from an empty table.
test('a report without a valid period is empty', async () => {
  sell('2026-03-10 12:00:00');
  expect(await ipcDispatcher.dispatch('reports:salesByPeriod')).toEqual([]);
  expect(await ipcDispatcher.dispatch('reports:customerStats', { startDate: '2026-03-10' })).toMatchObject({
    avgTicket: 0,
  });
  expect(await ipcDispatcher.dispatch('reports:cashierCheck', { startDate: 'ontem', endDate: 'hoje' })).toEqual({
    payments: [],
    cancelled: { total: 0, count: 0 },
    sessions: [],
  });
});

// Renaming a column makes the queries that read it fail.
test('a report that can’t be calculated returns an error instead of an empty report', async () => {
  sqlite.exec('ALTER TABLE orders RENAME COLUMN total TO lost');
  try {
    for (const report of ['salesByPeriod', 'customerStats', 'cashierCheck', 'orderHistory', 'dashboardStats']) {
      const answer = await ipcDispatcher.dispatch(`reports:${report}`, TENTH);
      expect(answer).toMatchObject({ success: false, error: expect.stringContaining('Algo deu errado') as string });
    }
  } finally {
    // Restores the name even if an expectation fails, or code that runs later on this database
    // would fail too.
    sqlite.exec('ALTER TABLE orders RENAME COLUMN lost TO total');
  }
});
