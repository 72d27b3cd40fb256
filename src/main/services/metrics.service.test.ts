/*
 * Checks the snapshot against five orders placed close to the limits of the day and of the 30-day
 * history. The clock is fixed at `NOW`, and both tests read the same rows, so a new sale in
 * `beforeAll` changes the figures expected in both.
 */
import { db } from '@main/db';
import { orderItems, orders, tables, waiters } from '@shared/db/schema';
import { freshDatabase } from '@tests/support/database';
import { beforeAll, expect, test } from 'vitest';

import { metricsService } from './metrics.service';

// São Paulo is three hours behind UTC here, so the local March 10 lasts from 03:00 UTC on the 10th
// until 03:00 UTC on the 11th.
process.env.TZ = 'America/Sao_Paulo';
/** 23:30 on March 10 in São Paulo. */
const NOW = new Date('2026-03-11T02:30:00Z');

/**
 * `fields` comes last in the insert and so overrides the defaults. The item's price is independent
 * of the order's total.
 */
function sell(createdAt: string, fields: Partial<typeof orders.$inferInsert>, dish = 'Pizza', quantity = 1): void {
  const sale = { source: 'counter', paymentMethod: 'pix', status: 'delivered', total: 10 } as const;
  const { id } = db
    .insert(orders)
    .values({ ...sale, createdAt, updatedAt: createdAt, ...fields })
    .returning()
    .get();
  db.insert(orderItems)
    .values({ orderId: id, productName: dish, unitPrice: 10, quantity, subtotal: 10 * quantity })
    .run();
}

beforeAll(async () => {
  await freshDatabase();
  const waiter = db.insert(waiters).values({ name: 'Rui', pin: 'x' }).returning().get().id;
  db.insert(tables)
    .values([{ number: 1, status: 'occupied' }, { number: 2 }])
    .run();
  // The empty payment method must appear as 'outro' in the summary.
  sell('2026-03-11 02:10:00', { total: 30, waiterId: waiter, paymentMethod: '' }, 'Suco', 3);
  // This time is in ISO form and the others have a space instead of the "T"; both forms must fall
  // on the same day.
  sell('2026-03-11T02:20:00.000Z', { source: '99food', status: 'new', total: 15.5 });
  sell('2026-03-11 02:25:00', { source: 'cardapio', status: 'cancelled', total: 99 });
  sell('2026-03-10 02:59:59', { source: 'cardapio', status: 'new', paymentMethod: null, total: 7 }); // yesterday
  sell('2026-02-09 02:59:59', { total: 1000 }); // one second too old for the last 30 days
});

test('the owner’s daily sales figures use the restaurant’s time zone to decide which day a sale belongs to', async () => {
  const snapshot = await metricsService.generateSnapshot(NOW);
  expect(snapshot).toMatchObject({ revenueToday: 45.5, revenueYesterday: 7 });
  // The sales at 23:10 and 23:20 count, 30 + 15.5; the cancelled one at 23:25 doesn't.
  expect(snapshot!.chartData[23]).toEqual({ hour: '23:00', totalOrders: 2, totalRevenue: 45.5 });
  expect(snapshot!.dailyHistory).toHaveLength(30);
  expect(snapshot!.dailyHistory.slice(-2)).toEqual([
    { date: '2026-03-09', revenue: 7, totalOrders: 1 },
    { date: '2026-03-10', revenue: 45.5, totalOrders: 2 },
  ]);
  expect(snapshot!.dailyHistory[0]).toEqual({ date: '2026-02-09', revenue: 0, totalOrders: 0 });
  // March 9 is missing because its one order has null as payment method, although its revenue
  // counts.
  expect(snapshot!.historyPayments.map(({ date }) => date)).toEqual(['2026-03-10', '2026-03-10']);
});

test('the owner’s daily summary counts all open orders and occupied tables, and leaves cancelled orders out of today’s sales', async () => {
  const snapshot = await metricsService.generateSnapshot(NOW);
  // The average is 45.5 / 2, and one cancelled order out of three gives 33.3%. That cancelled
  // order still counts in `digitalMenuTodayOrders`, but not in `ordersBySource`.
  expect(snapshot).toMatchObject({
    activeOrders: 2,
    avgTicket: 22.75,
    ordersBySource: { whatsapp: 0, ifood: 0, counter: 1, manual: 0, cardapio: 0 },
    topProducts: [{ name: 'Suco', quantity: 3, revenue: 30 }, { name: 'Pizza' }],
    stuckOrders: 1,
    cancellationRate: 33.3,
    tablesOccupied: 1,
    tablesTotal: 2,
    waiterStats: [{ name: 'Rui', revenue: 30, orders: 1 }],
    digitalMenuPendingOrders: 1,
    digitalMenuTodayOrders: 1,
    digitalMenuSlug: '',
  });
  expect(snapshot!.recentOrders).toHaveLength(5);
  expect(snapshot!.ordersByPayment).toEqual(
    expect.arrayContaining([
      { method: 'outro', total: 30, count: 1 },
      { method: 'pix', total: 15.5, count: 1 },
    ]),
  );
});
