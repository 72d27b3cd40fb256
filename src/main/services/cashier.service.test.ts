/*
 * Tests cash sessions from opening to reconciliation against a fresh database, mostly through the
 * same IPC channels that the app's windows use. Tests that need no PIN call cashierService
 * directly. Orders are inserted straight into the table, so each test decides their status and
 * payment itself.
 */
import { db } from '@main/db';
import { writeRawSetting } from '@main/db/settings';
import { registerCashHandlers } from '@main/ipc/cash.handlers';
import { ipcDispatcher } from '@main/ipc/dispatcher';
import type { CashChannels } from '@shared/channels/cash';
import { cashMovements, cashSessions, orderDisputes, orders, restaurants, waiters } from '@shared/db/schema';
import { freshDatabase } from '@tests/support/database';
import { hashSync } from 'bcrypt';
import { eq } from 'drizzle-orm';
import { beforeEach, expect, test, vi } from 'vitest';

import { cashierService } from './cashier.service';
import { followCancellation } from './marketplaces/cancellation-requests';
import { applyPartialRefund } from './marketplaces/disputes';
import { orderService } from './order.service';
import { printerService } from './printer.service';

registerCashHandlers();
/**
 * Sends a request through the dispatcher, so that the handlers' own checks of PIN and input are
 * tested too.
 */
const ask = <C extends keyof CashChannels>(channel: C, ...args: Parameters<CashChannels[C]>) =>
  ipcDispatcher.dispatch(channel, ...args) as Promise<ReturnType<CashChannels[C]>>;

beforeEach(async () => {
  await freshDatabase();
  // The bcrypt cost of 4 is the lowest allowed and keeps the hashing before each test fast.
  const member = (name: string, pin: string, role: 'admin' | 'cashier' | 'operator', active = true) => ({
    name,
    pin: hashSync(pin, 4),
    role,
    active,
  });
  // The inactive admin has the same PIN as Ana and is stored first. Tests that expect Ana as the
  // opener would therefore fail if inactive staff were accepted.
  db.insert(waiters)
    .values([
      member('Ex', '1111', 'admin', false),
      member('Ana', '1111', 'cashier'),
      member('Rui', '2222', 'admin'),
      member('Léo', '3333', 'operator'),
    ])
    .run();
});

/**
 * Inserts a paid cash order from the counter, unless the fields say otherwise.
 */
const sell = (sessionId: number, total: number, fields: Partial<typeof orders.$inferInsert> = {}) =>
  db
    .insert(orders)
    .values({
      source: 'counter',
      cashSessionId: sessionId,
      total,
      paymentStatus: 'paid',
      paymentMethod: 'cash',
      ...fields,
    })
    .run();

test("a waiter's PIN can't open a cash session", async () => {
  // Léo's PIN exists, but his role is operator. The error is the same as for an unknown PIN.
  await expect(ask('cash:open', { pin: '3333' })).rejects.toThrow('PIN inválido');
  expect(await ask('cash:verifyPin', { pin: '3333' })).toEqual({ success: false, error: 'PIN inválido' });
  expect(await ask('cash:current')).toBeNull();
});

test("a cash session can't be opened while another one is open", async () => {
  await ask('cash:open', { pin: '1111' });
  await expect(ask('cash:open', { pin: '1111' })).rejects.toThrow('Já existe um caixa aberto.');
});

test('closing the register fails if it is already closed', async () => {
  const counted = { countedCash: 0, countedCard: 0, countedPix: 0 };
  await ask('cash:open', { pin: '1111' });
  await ask('cash:close', { pin: '1111', ...counted });
  await expect(ask('cash:close', { pin: '1111', ...counted })).rejects.toThrow('Nenhum caixa aberto.');
});

test("a cashier can't confirm the sums of a closed cash session, because only managers may", async () => {
  const { id: sessionId } = cashierService.openSession({ initialFloat: 0, openedBy: 'Ana' });
  cashierService.closeSession({ countedCash: 0, closedBy: 'Ana' });
  const counted = { sessionId, finalCash: 0, finalCard: 0, finalPix: 0 };
  // PIN 1111 also belongs to the inactive admin, who must not let the request through either.
  await expect(ask('cash:reconcile', { pin: '1111', ...counted })).rejects.toThrow('PIN inválido');
});

test('a cash session’s expected totals leave out orders that are cancelled, unpaid or paid online at iFood', async () => {
  const session = await ask('cash:open', { pin: '1111', initialFloat: 100 });
  expect(session).toMatchObject({ status: 'open', openedBy: 'Ana', initialFloat: 100 });

  // Only the first five orders count, which makes 30 + 20 + 30 + 20 + 40 = 140 in total sales. The
  // last three are left out: one is cancelled, one is unpaid, and one has no payment method chosen
  // yet although its status is paid.
  sell(session.id, 30);
  sell(session.id, 20);
  sell(session.id, 30, { paymentMethod: 'credit' });
  sell(session.id, 20, { paymentMethod: 'pix' });
  sell(session.id, 40, { paymentMethod: 'ifood_online', source: 'ifood' });
  sell(session.id, 10, { status: 'cancelled' });
  sell(session.id, 15, { paymentStatus: 'pending' });
  sell(session.id, 17, { paymentMethod: 'pending' });
  await ask('cash:movementAdd', { pin: '1111', type: 'cashin', amount: 5 });
  const ice = await ask('cash:movementAdd', { pin: '1111', type: 'cashout', amount: 25, description: 'Gelo' });
  const mistake = await ask('cash:movementAdd', { pin: '1111', type: 'cashout', amount: 99 });
  // The cancelled withdrawal of 99 stays in the table but no longer counts in the totals.
  expect(await ask('cash:movementCancel', { id: mistake.id, reason: 'engano' })).toBe(1);
  // iFood pays this refund, so it doesn't change the cash in the drawer.
  db.insert(cashMovements)
    .values({ sessionId: session.id, type: 'cashout', amount: 12, paymentMethod: 'ifood_online' })
    .run();

  // Without full, the cashier must not learn the expected sum.
  expect(await ask('cash:current')).not.toHaveProperty('expectedCash');
  // The expected cash is 100 float + 50 sales + 5 deposit - 25 for ice = 130. The withdrawals add
  // up to 25 + 12 = 37, because that sum includes the refund paid by iFood, which the expected
  // cash leaves out.
  expect(await ask('cash:current', { full: true })).toMatchObject({
    expectedCash: 130,
    totalSales: 140,
    cashouts: 37,
    salesByMethod: expect.arrayContaining([{ method: 'cash', label: 'Dinheiro', total: 50, count: 2 }]),
  });

  // The expected total is 130 + 30 + 20 = 180. The cashier counts 130 + 30 + 19 = 179, so the
  // difference is -1. The iFood sale of 40 is in none of the three expected sums.
  const closed = await ask('cash:close', { pin: '1111', countedCash: 130, countedCard: 30, countedPix: 19 });
  expect(closed).toMatchObject({ expectedCard: 30, expectedPix: 20, totalExpected: 180, refunds: 12, difference: -1 });
  await expect(ask('cash:movementCancel', { id: ice.id, reason: 'engano' })).rejects.toThrow('já foi fechado');

  const counted = { sessionId: session.id, finalCash: 130, finalCard: 30, finalPix: 20 };
  expect(await ask('cash:reconcile', { pin: '2222', ...counted })).toMatchObject({ finalDifference: 0 });
  // The manager's count of 180 gives a final difference of 0, but the history still shows the
  // shortage found at closing, because differenceStatus is taken from the cashier's difference.
  expect(await ask('cash:history')).toMatchObject([{ isReconciled: true, differenceStatus: 'shortage' }]);
  // Opening, closing and reconciling each leave a movement of their own, and the cancelled
  // withdrawal keeps its row. Currency formatting puts a no-break space after R$, which is
  // replaced so that the expected texts can be written with plain spaces.
  expect(
    db
      .select({ text: cashMovements.description })
      .from(cashMovements)
      .all()
      .map(({ text }) => text?.replaceAll('\u00a0', ' ') ?? null),
  ).toEqual([
    'Abertura de caixa (Saldo Inicial: R$ 100,00)',
    null,
    'Gelo',
    null,
    null,
    'Fechamento por Ana | Din: R$ 130,00 | Car: R$ 30,00 | Pix: R$ 19,00',
    'Conferência Gerencial | Din: R$ 130,00 | Car: R$ 30,00 | Pix: R$ 20,00 | Dif: R$ 0,00',
  ]);
});

/**
 * The dispute refers to the order by its external id, the 'a' that the test below gives to the
 * order it sells.
 */
const refundPartly = (amount: number) => {
  const dispute = { externalDisputeId: 'd', orderId: 'a', action: 'PARTIAL_CANCELLATION' };
  applyPartialRefund(db.insert(orderDisputes).values(dispute).returning().get(), amount);
};

// Each row holds a label, the order's status before the refund, the action that refunds it and the
// amount expected as a withdrawal. A cancellation takes back the full 50, a partial refund only
// its own 40.
test.each([
  ['staff cancel the order', 'preparing', () => orderService.updateStatus(1, 'cancelled'), 50],
  ['iFood cancels the delivered order', 'delivered', () => followCancellation('a', 'platform'), 50],
  ['iFood refunds R$ 40 of R$ 50', 'delivered', () => refundPartly(40), 40],
] as const)(
  'refunding an order from an earlier cash session is recorded as a withdrawal in the open session: %s',
  (_, status, refund, amount) => {
    // The order is paid in the first session, which is closed before the refund. The withdrawal
    // must land in the second one, since that is the drawer the money leaves. The order has id 1
    // because it is the first in a fresh database.
    const { id } = cashierService.openSession({ initialFloat: 0, openedBy: 'Ana' });
    sell(id, 50, { source: 'ifood', externalId: 'a', status });
    cashierService.closeSession({ countedCash: 50, closedBy: 'Ana' });
    const { id: sessionId } = cashierService.openSession({ initialFloat: 50, openedBy: 'Ana' });
    refund();
    const withdrawals = db.select().from(cashMovements).where(eq(cashMovements.type, 'cashout')).all();
    expect(withdrawals).toMatchObject([{ sessionId, amount, orderId: 1 }]);
  },
);

test('ten cash sales of 10 cents add up to exactly R$ 1, so the cash session closes without a difference', () => {
  const { id } = cashierService.openSession({ initialFloat: 0.7, openedBy: 'Ana' });
  // Added as plain floating-point numbers, ten times 0.1 gives 0.9999999999999999, so the sums
  // have to be rounded to cents. With the float of 0.7, exactly 1.7 is expected.
  for (let count = 0; count < 10; count++) sell(id, 0.1);
  const counted = { countedCash: 1.7, countedCard: 0, countedPix: 0 };
  expect(cashierService.closeSession({ ...counted, closedBy: 'Ana' }).difference).toBe(0);
});

test("closing a cash session a second time is refused and doesn't close the next session", () => {
  const counted = { countedCash: 0, closedBy: 'Ana' };
  const { id: sessionId } = cashierService.openSession({ initialFloat: 0, openedBy: 'Ana' });
  cashierService.closeSession({ ...counted, sessionId });
  cashierService.openSession({ initialFloat: 100, openedBy: 'Davi' });
  // Another session is open by now. The request names the first one, so it has to fail instead of
  // closing Davi's session with Ana's count.
  expect(() => cashierService.closeSession({ ...counted, sessionId })).toThrow('já foi fechado');
});

test('a cash movement with an invalid amount or type is refused, and nothing is stored', async () => {
  await ask('cash:open', { pin: '1111' });
  // The default movement is valid, so each case below is refused for the one field it changes.
  const add = (movement: object) => ask('cash:movementAdd', { pin: '1111', type: 'cashout', amount: 1, ...movement });
  await expect(add({ amount: -5 })).rejects.toThrow('Valor: não pode ser negativo');
  await expect(add({ amount: undefined })).rejects.toThrow('Valor: informe um número');
  await expect(add({ type: 'closing' })).rejects.toThrow('Tipo de movimentação inválido');
  // The one stored movement is the entry written when the session was opened.
  expect(db.select().from(cashMovements).all()).toHaveLength(1);
});

test('a cash movement that is sent twice with the same request id is stored once', async () => {
  await ask('cash:open', { pin: '1111' });
  const gas = { pin: '1111', type: 'cashout', amount: 90, requestId: 'a1' } as const;
  // Repeating request id a1 returns the movement already stored, while a2 creates another one
  // although all other fields are equal. Two withdrawals of 90 make the 180 below.
  const { id } = await ask('cash:movementAdd', gas);
  expect((await ask('cash:movementAdd', gas)).id).toBe(id);
  expect((await ask('cash:movementAdd', { ...gas, requestId: 'a2' })).id).not.toBe(id);
  expect(await ask('cash:current', { full: true })).toMatchObject({ cashouts: 180 });
});

test('an order isn’t assigned to the open cash session if cash control is off', () => {
  cashierService.openSession({ initialFloat: 0, openedBy: 'Ana' });
  db.update(restaurants).set({ useCashControl: false }).run();
  // A session is open, so the undefined result comes from the setting alone.
  expect(cashierService.ensureOpenSession('counter')).toBeUndefined();
});

test('if cash control is on, an order is refused without an open cash session', () => {
  cashierService.openSession({ initialFloat: 0, openedBy: 'Ana' });
  // The session's row is closed directly, which leaves no open session for the order to join.
  db.update(cashSessions).set({ status: 'closed' }).run();
  db.update(restaurants).set({ useCashControl: true }).run();
  expect(() => cashierService.ensureOpenSession('99food')).toThrow('CAIXA_FECHADO');
});

test('the register’s closing report has the sections chosen in the settings, or the default ones if that setting is invalid', async () => {
  // Replaces the printing, so that the sections passed to the printer can be read from the
  // recorded calls.
  const print = vi.spyOn(printerService, 'printSessionReport').mockResolvedValue();
  const { id: sessionId } = cashierService.openSession({ initialFloat: 0, openedBy: 'Ana' });
  await ask('cash:print', { sessionId });
  await ask('cash:saveSettings', { cashReportConfig: { showChannels: true } });
  await ask('cash:print', { sessionId });
  // Stores a value that isn't a valid configuration, bypassing the checks of cash:saveSettings.
  writeRawSetting('cash_report_config', 'sim');
  await ask('cash:print', { sessionId });
  // The second call shows that saving only showChannels keeps the defaults for the other sections.
  // For the invalid setting, an empty object is passed on.
  expect(print.mock.calls.map(([, , sections]) => sections)).toEqual([
    { showPaymentMethods: true, showChannels: false, showExpenses: true, showReconciliation: true },
    { showPaymentMethods: true, showChannels: true, showExpenses: true, showReconciliation: true },
    {},
  ]);
  await expect(ask('cash:print', { sessionId: 0 })).rejects.toThrow('ID da sessão é obrigatório.');
  await ask('cash:saveSettings', { cashBlindMode: false });
  // Saving the blind mode on its own works even while the stored report configuration is invalid,
  // which is read as an empty object.
  expect(await ask('cash:getSettings')).toEqual({ cashBlindMode: false, cashReportConfig: {} });
});
