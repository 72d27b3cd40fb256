/*
 * Tests how online orders become expected payouts, and how refunds change them, against a real
 * database. Most tests store orders with `order`, book them through `financialService` and then
 * compare the whole table of financial records. Apart from the test of cash refunds, the expected
 * numbers follow from the rules in `payouts.ts`: the due date, the split into fees and the limit
 * to payouts that are still open.
 */
import { db } from '@main/db';
import { cashCategories, cashMovements, financialRecordItems, financialRecords, orders } from '@shared/db/schema';
import { openForSales, storedOrder } from '@tests/support/selling';
import { beforeEach, expect, test } from 'vitest';

import { lowerPayout } from './finance/payouts';
import { financialService } from './financial.service';

let session: { id: number };
// The tests compare complete tables and refer to the first payout as id 1, so each has to start
// without financial records.
beforeEach(async () => {
  ({ session } = await openForSales());
});

/**
 * An order of 100 loses 12 commission and 3.2 online payment fee, which leaves 84.8. The early
 * payout fee applies only where a test enables it.
 */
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

// January 11 plus 7 days is Thursday the 18th, so the payout moves to Wednesday the 24th. Plus 28
// days it is Thursday, February 8, which moves to the 14th. A plan other than '1_week' waits 28
// days.
test.each([
  // January 10 is a Wednesday. One week later is a Wednesday, too, so the payout isn't postponed.
  ['one-week plan, ordered on January 10, paid on January 17', 10, '1_week', '2024-01-17'],
  ['four-week plan, ordered on January 10, paid on February 7', 10, '4_weeks', '2024-02-07'],
  ['one-week plan, ordered on January 11, paid on January 24', 11, '1_week', '2024-01-24'],
  ['unknown plan, ordered on January 11, paid on February 14', 11, 'outro', '2024-02-14'],
])(
  'iFood’s payout for an order is due on the first Wednesday after the payout plan’s waiting time: %s',
  (_, day, payoutPlan, dueDate) => {
    // The late hour shows that the local day counts. Taking the UTC day would turn January 10 into
    // the 11th and move the one-week payout from the 17th to the 24th.
    financialService.processIFoodOnlineOrder(order({ createdAt: evening(day) }), { ...CONFIG, payoutPlan });
    const [, month, date] = dueDate.split('-');
    const description = `Repasse iFood - Venc. ${date}/${month}/2024`;
    expect(payouts()).toMatchObject([{ dueDate, description, type: 'receivable', status: 'pending' }]);
  },
);

test('if the restaurant has chosen early payouts, iFood’s payout is recorded as due on the day after the order', () => {
  // January 12, 2024 is a Friday: early payouts aren't moved to a Wednesday.
  const early = { ...CONFIG, anticipationEnabled: true };
  financialService.processIFoodOnlineOrder(order({ createdAt: evening(11) }), early);
  const description = 'Repasse iFood - Venc. 12/01/2024';
  expect(payouts()).toMatchObject([{ dueDate: '2024-01-12', description, type: 'receivable', status: 'pending' }]);
});

test('an order that is processed twice is counted only once in the marketplace’s payout', () => {
  const first = order();
  // The third call finds a line for the first order and adds nothing, so the amount is 100 + 50
  // and not 250.
  for (const each of [first, order({ total: 50 }), first]) financialService.processIFoodOnlineOrder(each, CONFIG);
  expect(payouts()).toMatchObject([{ amount: 150 }]);
  expect(db.select().from(financialRecordItems).all()).toHaveLength(2);
});

test('iFood’s commission, online payment fee and early payout fee are subtracted from its payout to the restaurant', () => {
  const early = { ...CONFIG, anticipationEnabled: true };
  for (const total of [100, 50]) financialService.processIFoodOnlineOrder(order({ total }), early);
  // The early payout fee is 1.5% of the 84.8 left after the other fees, 1.272, so an order of 100
  // brings 83.528. The order of 50 adds half of that. Fees aren't rounded, hence the comparison
  // with a tolerance.
  expect(payouts()).toMatchObject([{ amount: 150, netAmount: expect.closeTo(83.528 * 1.5, 9) as number }]);
  const [first] = db.select().from(financialRecordItems).all();
  expect(first).toMatchObject({ commissionFee: 12, onlinePaymentFee: 3.2 });
});

test('an iFood order that the customer pays in cash adds nothing to iFood’s payout to the restaurant', () => {
  financialService.processIFoodOnlineOrder(order({ paymentMethod: 'dinheiro' }), CONFIG);
  expect(payouts()).toEqual([]);
});

test('ZarnFood records one expected payout for iFood’s orders and a separate one for 99Food’s orders', () => {
  // Both marketplaces' payouts fall on the same day, so only the integration id keeps their
  // records apart.
  for (const total of [100, 50]) {
    financialService.processIFoodOnlineOrder(order({ total }), CONFIG);
    const ninefoodOrder = order({ total, source: '99food', paymentMethod: '99food_online' });
    financialService.processNinefoodOnlineOrder(ninefoodOrder, CONFIG);
  }
  expect(payouts()).toMatchObject([
    { integrationId: 'ifood', amount: 150 },
    { integrationId: 'ninefood', amount: 150 },
  ]);
  const names = db
    .select()
    .from(cashCategories)
    .all()
    .map(({ name }) => name);
  expect(names).toEqual(expect.arrayContaining(['Receita iFood', 'Receita 99Food']));
  expect(new Set(names).size).toBe(names.length);
});

test('a refund to a customer lowers the amount that iFood has yet to pay the restaurant', () => {
  const [first, second] = [order(), order({ total: 10 })];
  for (const each of [first, second]) financialService.processIFoodOnlineOrder(each, CONFIG);
  // Keeping 80 of 100 scales each fee and the net amount by 0.8: the commission falls from 12 to
  // 9.6. The second order drops to 0, so its line is deleted and its 10 leaves the payout.
  lowerPayout(first.id, 80);
  lowerPayout(second.id, 0);
  expect(payouts()).toMatchObject([{ amount: 80, netAmount: expect.closeTo(84.8 * 0.8, 9) as number }]);
  expect(db.select().from(financialRecordItems).all()).toMatchObject([
    { grossAmount: 80, commissionFee: expect.closeTo(9.6, 9) as number },
  ]);
});

test('a refund doesn’t change a payout that the restaurant has already received', () => {
  const first = order();
  financialService.processIFoodOnlineOrder(first, CONFIG);
  financialService.upsertRecord({ id: 1, status: 'paid' });
  // `lowerPayout` looks only for lines in open payouts, so it finds none here and changes nothing.
  lowerPayout(first.id, 60);
  expect(payouts()).toMatchObject([{ amount: 100, status: 'paid' }]);
});

test('after the restaurant has received a payout from iFood, new iFood orders are added to iFood’s next payout', () => {
  const [first, second] = [order(), order({ total: 50 })];
  financialService.processIFoodOnlineOrder(first, CONFIG);
  financialService.upsertRecord({ id: 1, status: 'paid' });
  // The first order already has a line in the paid payout and is skipped. The second has the same
  // due date, but a paid record is no longer open, so a new one is created with 50.
  for (const each of [first, second]) financialService.processIFoodOnlineOrder(each, CONFIG);
  expect(payouts()).toMatchObject([
    { amount: 100, status: 'paid' },
    { amount: 50, status: 'pending' },
  ]);
});

test('an iFood refund is recorded as a withdrawal from the open register only if its order is stored in ZarnFood', () => {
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
