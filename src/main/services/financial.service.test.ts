import { db } from '@main/db';
import { cashCategories, cashMovements, financialRecordItems, financialRecords, orders } from '@shared/db/schema';
import { openForSales, storedOrder } from '@tests/support/selling';
import { beforeEach, expect, test } from 'vitest';

import { lowerPayout } from './finance/payouts';
import { financialService } from './financial.service';

let session: { id: number };
beforeEach(async () => {
  ({ session } = await openForSales());
});

const CONFIG = {
  payoutPlan: '4_weeks',
  commissionFeePercent: 12,
  onlinePaymentFeePercent: 3.2,
  anticipationEnabled: false,
  anticipationDays: 1,
  anticipationFeePercent: 1.5,
};
/** 22:30 local time on a day in January 2024. In UTC, it is already the next day. */
const evening = (day: number) => new Date(2024, 0, day, 22, 30).toISOString();
const order = (fields: Partial<typeof orders.$inferInsert> = {}) => {
  const values = {
    source: 'ifood',
    paymentMethod: 'ifood_online',
    total: 100,
    createdAt: evening(10),
    ...fields,
  } as const;
  return storedOrder(db.insert(orders).values(values).returning().get().id);
};
const payouts = () => db.select().from(financialRecords).all();

test.each([
  [10, { payoutPlan: '1_week' }, '2024-01-17'], // one week later is a Wednesday, so it isn't postponed
  [10, {}, '2024-02-07'],
  [11, { payoutPlan: '1_week' }, '2024-01-24'],
  [11, { payoutPlan: 'outro' }, '2024-02-14'],
  [11, { anticipationEnabled: true }, '2024-01-12'], // early payouts may be on any weekday
])(
  'iFood pays on a Wednesday after one or four weeks, or earlier for a fee: an order of January %i with %j is paid on %s',
  (day, plan, dueDate) => {
    financialService.processIFoodOnlineOrder(order({ createdAt: evening(day) }), { ...CONFIG, ...plan });
    const [, month, date] = dueDate.split('-');
    const description = `Repasse iFood - Venc. ${date}/${month}/2024`;
    expect(payouts()).toMatchObject([{ dueDate, description, type: 'receivable', status: 'pending' }]);
  },
);

test('each marketplace has its own payout, which includes each order paid online once, minus the fees', () => {
  const early = { ...CONFIG, anticipationEnabled: true };
  const first = order();
  for (const each of [first, order({ total: 50 }), first]) financialService.processIFoodOnlineOrder(each, early);
  financialService.processNinefoodOnlineOrder(order({ source: '99food', paymentMethod: '99food_online' }), early);
  financialService.processIFoodOnlineOrder(order({ paymentMethod: 'dinheiro' }), early);

  expect(payouts()).toMatchObject([
    { integrationId: 'ifood', amount: 150, netAmount: expect.closeTo(83.528 * 1.5, 9) as number },
    { integrationId: 'ninefood', amount: 100 },
  ]);
  const lines = db.select().from(financialRecordItems).all();
  expect(lines).toHaveLength(3);
  expect(lines[0]).toMatchObject({ commissionFee: 12, onlinePaymentFee: 3.2 });
  const names = db
    .select()
    .from(cashCategories)
    .all()
    .map(({ name }) => name);
  expect(names).toEqual(expect.arrayContaining(['Receita iFood', 'Receita 99Food']));
  expect(new Set(names).size).toBe(names.length);
});

test('a refund lowers a payout only until the payout is received; later orders go into a new payout', () => {
  const [first, second, third] = [order(), order({ total: 50 }), order({ total: 10 })];
  financialService.processIFoodOnlineOrder(first, CONFIG);
  lowerPayout(first.id, 80);
  expect(payouts()).toMatchObject([{ amount: 80, netAmount: expect.closeTo(84.8 * 0.8, 9) as number }]);
  expect(db.select().from(financialRecordItems).all()).toMatchObject([
    { grossAmount: 80, commissionFee: expect.closeTo(9.6, 9) as number },
  ]);

  financialService.upsertRecord({ id: 1, status: 'paid' });
  lowerPayout(first.id, 60);
  for (const each of [first, second, third]) financialService.processIFoodOnlineOrder(each, CONFIG);
  lowerPayout(third.id, 0);
  expect(payouts()).toMatchObject([
    { amount: 80, status: 'paid' },
    { amount: 50, status: 'pending' },
  ]);
});

test('a refund by iFood is booked in the open cash session, unless its order is unknown', () => {
  order({ externalId: 'abcdefgh-1' });
  financialService.launchRefundAsCashout('abcdefgh-1', 10.5, session);
  financialService.launchRefundAsCashout('unknown', 3, session);
  const refunds = db
    .select()
    .from(cashMovements)
    .all()
    .filter(({ type }) => type === 'cashout');
  expect(refunds).toMatchObject([
    {
      amount: 10.5,
      paymentMethod: 'ifood_online',
      description: 'Reembolso iFood - Pedido #abcdefgh',
      createdBy: 'Sistema',
    },
  ]);
});
