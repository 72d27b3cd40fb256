/*
 * Tests how dispute events from iFood and answers from staff change the order, its dispute, the
 * stock, the customer's spending and the money records. The real services run on a fresh database,
 * and only fetch is replaced. Each test starts with one new order "a" of R$ 50; ask and settle
 * play iFood's part, while answer plays the staff's. The stub notes each request in asked and
 * replies with the code in status, and both are reset before each test.
 */
import { db } from '@main/db';
import { transaction } from '@main/db';
import type { DisputeAnswer } from '@shared/channels/disputes';
import {
  cashMovements,
  categories,
  customers,
  financialRecords,
  orderItems,
  orders,
  products,
} from '@shared/db/schema';
import { recordAnnouncements } from '@tests/support/announcements';
import { freshDatabase } from '@tests/support/database';
import { eq } from 'drizzle-orm';
import { beforeEach, expect, test, vi } from 'vitest';

import { cashierService } from '../cashier.service';
import { financialService } from '../financial.service';
import { encryptTokens } from '../marketplaces/integration';
import { orderService } from '../order.service';
import { ifood } from './access';
import { IFOOD_BASE_URL } from './api';
import { handleHandshakeDisputeEvent, handleHandshakeSettlementEvent } from './disputes';
import { ifoodService } from './ifood.service';

let asked: { request: string; body: unknown }[] = [];
/**
 * With 202 the stub replies without a body. Any other code brings a JSON body with a message, so a
 * test changes this variable to get a refusal or some content to download.
 */
let status = 202;
vi.stubGlobal('fetch', async (url: string, { method = 'GET', body }: RequestInit = {}) => {
  // The base URL is cut off and the body parsed, so that tests can compare a short path and a
  // plain object.
  asked.push({ request: `${method} ${url.replace(IFOOD_BASE_URL, '')}`, body: body && JSON.parse(body as string) });
  return new Response(status === 202 ? null : '{"message":"Prazo encerrado"}', { status });
});

beforeEach(async () => {
  await freshDatabase();
  asked = [];
  status = 202;
  // The token is valid until 2100, so that asked holds only the requests a test is about.
  const tokens = { accessToken: 'token', expiresAt: '2100-01-01T00:00:00Z' };
  ifood.replace({ status: 'active', merchantId: 'loja', ...encryptTokens(tokens) });
  // In the fresh database this order gets id 1, which tests use when they add order items or call
  // updateStatus(1).
  db.insert(orders).values({ source: 'ifood', externalId: 'a', total: 50, status: 'new' }).run();
});

const order = () => db.select().from(orders).get()!;
/**
 * Reads the first dispute stored, whatever external id it has by then.
 */
const dispute = () => ifoodService.getDispute(1)!;
/**
 * The event is spread last, so a test can replace the id "d" with another one, or with undefined
 * to imitate an event without an id.
 */
const ask = (event: object) => transaction(() => handleHandshakeDisputeEvent({ disputeId: 'd', ...event }, 'a'));
const settle = (event: object) => transaction(() => handleHandshakeSettlementEvent({ disputeId: 'd', ...event }, 'a'));
const answer = (given: Partial<DisputeAnswer>) =>
  ifoodService.respondDispute({ disputeId: 'd', ...given } as DisputeAnswer);

// The cases cover a message joined with its details, a reason given twice but shown once, a reason
// found only inside items, and the default text for an empty event.
test.each([
  [{ message: 'Atraso', metadata: { details: 'Cadê?' } }, 'Atraso: Cadê?'],
  [{ reason: 'Atraso', metadata: { item: { reason: 'Atraso' } } }, 'Atraso'],
  [{ metadata: { items: [{ reason: 'Frio' }] } }, 'Frio'],
  [{}, 'Iniciada disputa de cancelamento'],
])('the dispute event %j is shown to staff as "%s"', (event, message) => {
  ask(event);
  expect(dispute()).toMatchObject({ message, action: 'UNKNOWN', status: 'PENDING' });
  // An event without an action still opens a dispute, but it doesn't mark the order as having a
  // cancellation request.
  expect(order().externalCancellationRequested).toBe(false);
});

test('if a customer repeats a cancellation request that staff have refused, staff must answer the request again', async () => {
  ask({ action: 'CANCELLATION', expiresAt: '2100-01-01T00:00:00Z', alternatives: [{ id: '1' }] });
  expect(order()).toMatchObject({ externalCancellationRequested: true, externalCancellationDisputeId: 'd' });
  await answer({ action: 'reject', payload: { reason: 'Já saiu' } });
  expect(order().externalCancellationRequested).toBe(false);
  expect(ifoodService.countPendingDisputes()).toEqual({ pending: 0, resolvedUnread: 0 });

  // The same dispute id comes again with another action and without alternatives. The stored
  // dispute is reopened with the new message, but keeps the action and alternatives of the first
  // request.
  ask({ action: 'VOID', message: 'De novo' });
  expect(dispute()).toMatchObject({ action: 'CANCELLATION', message: 'De novo', alternatives: '[{"id":"1"}]' });
  expect(dispute().events.map(({ status: entry }) => entry)).toEqual(['PENDING', 'REJECTED_BY_MERCHANT', 'PENDING']);
  expect(ifoodService.countPendingDisputes()).toEqual({ pending: 1, resolvedUnread: 0 });
});

test('when staff accept a cancellation, the order’s products are added back to the stock', async () => {
  const categoryId = db.insert(categories).values({ name: 'C' }).returning().get().id;
  const pizza = { categoryId, name: 'Pizza', price: 50, manageStock: true, stockQuantity: 5 };
  const productId = db.insert(products).values(pizza).returning().get().id;
  db.insert(orderItems).values({ orderId: 1, productId, productName: 'Pizza', unitPrice: 50, subtotal: 50 }).run();
  // Confirming takes one pizza from the stock, 5 to 4. Without this step, the 5 at the end would
  // not prove that anything was put back.
  orderService.updateStatus(1, 'confirmed', { skipExternalSync: true });
  const stock = () => db.select().from(products).get()!.stockQuantity;
  expect(stock()).toBe(4);

  ask({ action: 'CANCELLATION' });
  await ifoodService.respondToCancellationRequest({ externalOrderId: 'a', action: 'accept' });
  expect(stock()).toBe(5);
});

test('when staff accept a customer’s cancellation request, the order is cancelled and iFood gets the answer', async () => {
  ask({ action: 'CANCELLATION' });
  // Recording starts after the request has come in, so only announcements caused by the answer are
  // checked.
  const announced = recordAnnouncements();
  await ifoodService.respondToCancellationRequest({ externalOrderId: 'a', action: 'accept' });
  expect(order()).toMatchObject({ status: 'cancelled', externalCancellationRequested: false });
  // Staff gave no reason here, so the request carries OTHER_REASONS.
  expect(asked).toEqual([{ request: 'POST /order/v1.0/disputes/d/accept', body: { reason: 'OTHER_REASONS' } }]);
  expect(announced.map(({ event }) => event)).toEqual(expect.arrayContaining(['orders:updated', 'disputes:updated']));
});

test.each([
  ['accept', 'cancelled'],
  ['deny', 'new'],
] as const)(
  'after staff answer a cancellation request with "%s", the order is "%s" and no longer shows the request',
  async (action, status) => {
    // The request is written straight to the order and no dispute is stored, so the answer has to
    // work from the order's own columns. The status parameter is the expected order status and
    // hides the stub's response code, which stays 202.
    db.update(orders).set({ externalCancellationRequested: true, externalCancellationDisputeId: 'd' }).run();
    await ifoodService.respondToCancellationRequest({ externalOrderId: 'a', action });
    expect(order()).toMatchObject({
      status,
      externalCancellationRequested: false,
      externalCancellationDisputeId: null,
    });
  },
);

// Amounts are texts in cents, and a missing quantity counts as 1. In the first case 2 × 500 + 300
// = 1300 cents, so R$ 50 becomes R$ 37. The third case cancels R$ 9,000, more than the order is
// worth, and the total stops at 0. An item without an amount changes nothing.
test.each([
  [{ items: [{ amount: { value: '500' }, quantity: 2 }, { amount: { value: '300' } }] }, 37],
  [{ item: { amount: { value: '500' } } }, 45],
  [{ item: [{ amount: { value: '900000' } }] }, 0],
  [{ items: [{ name: 'Sem valor' }] }, 50],
])(
  'accepting a partial cancellation lowers the order’s total by the cancelled amount: %j changes R$ 50 to R$ %d',
  async (metadata, total) => {
    ask({ action: 'PARTIAL_CANCELLATION', metadata });
    await answer({ action: 'accept', payload: {} });
    expect(order()).toMatchObject({ total, status: 'new', externalCancellationRequested: false });
  },
);

test('when staff offer a refund instead of a cancellation, their message is stored in ZarnFood, but not sent to iFood', async () => {
  ask({ action: 'CANCELLATION' });
  const body = { type: 'REFUND', metadata: { amount: { value: '1250', currency: 'BRL' } } } as const;
  await answer({ action: 'alternative', payload: { alternativeId: '1', body, message: 'Sentimos muito.' } });
  expect(asked).toEqual([{ request: 'POST /order/v1.0/disputes/d/alternatives/1', body }]);
  // The newest event comes first in the list. The pattern has \s after R$ because currency
  // formatting may put a non-breaking space there.
  expect(dispute().events[0]!.message).toMatch(/^Propôs reembolso de R\$\s12,50\. Mensagem: Sentimos muito\.$/);
});

const FIVE_REAIS_LESS = { action: 'PARTIAL_CANCELLATION', metadata: { item: { amount: { value: '500' } } } };

test('if staff accept a partial cancellation in one window and reject it in another, only the first answer counts', async () => {
  ask(FIVE_REAIS_LESS);
  // Both answers are started before either is awaited, so the second one arrives while the first
  // is still under way.
  const answers = [answer({ action: 'accept' }), answer({ action: 'reject' })];
  // allSettled keeps the order of the calls, so this also shows that the earlier answer is the one
  // that wins.
  expect((await Promise.allSettled(answers)).map((sent) => sent.status)).toEqual(['fulfilled', 'rejected']);
  expect(order().total).toBe(45);
});

test('each accepted partial cancellation lowers the order’s total once, whether staff accept it in ZarnFood or at iFood', async () => {
  ask(FIVE_REAIS_LESS);
  await answer({ action: 'accept' });
  settle({ status: 'ACCEPTED' }); // iFood reports the answer that staff have just given
  expect(order().total).toBe(45);
  // Asking again reopens dispute "d", so the next acceptance takes off another R$ 5, from 45 to
  // 40. Without a new request, a repeated acceptance changes nothing.
  ask(FIVE_REAIS_LESS);
  settle({ status: 'ACCEPTED' }); // staff have accepted on iFood's own page
  settle({ status: 'ACCEPTED' }); // iFood reports this answer twice
  expect(order().total).toBe(40);
});

test.each([
  ['no refund', 'REJECT_CANCELLATION', 50],
  ['a refund of R$ 5', 'ACCEPT_CANCELLATION', 45],
])(
  'if staff miss the deadline for answering a refund request, ZarnFood applies the outcome that iFood had announced: %s',
  (_, timeoutAction, total) => {
    // The outcome for a missed deadline comes with the request. The later EXPIRED event doesn't
    // repeat it, so it has to be remembered until then. EXPIRED is sent twice to show that the R$
    // 5 is taken off once.
    ask({ ...FIVE_REAIS_LESS, timeoutAction });
    settle({ status: 'EXPIRED' });
    settle({ status: 'EXPIRED' });
    expect(order().total).toBe(total);
  },
);

test('cancelling a delivered order lowers the total that the customer has spent', async () => {
  const customerId = db.insert(customers).values({ name: 'Bia', phone: '11988887777' }).returning().get().id;
  // The customer must be linked before delivery, because delivery is what adds the R$ 50 to their
  // spending.
  db.update(orders).set({ customerId }).run();
  orderService.updateStatus(1, 'delivered', { skipExternalSync: true });
  const spent = () => db.select().from(customers).get()!.totalSpent;
  ask(FIVE_REAIS_LESS);
  await answer({ action: 'accept' });
  expect(spent()).toBe(45);
  ask({ disputeId: 'another', action: 'CANCELLATION' });
  await answer({ disputeId: 'another', action: 'accept' });
  // The cancellation takes off the 45 that were left, not the original 50, which would end at -5.
  expect(spent()).toBe(0);
});

test('a partial cancellation lowers the amount that iFood will pay the restaurant for the order', () => {
  db.update(orders).set({ paymentMethod: 'ifood_online' }).run();
  const terms = {
    commissionFeePercent: 10,
    onlinePaymentFeePercent: 0,
    anticipationFeePercent: 0,
    anticipationDays: 0,
  };
  // Creates the record with R$ 50 and a 10% commission. After the partial cancellation, the amount
  // is 45 and the commission 4.50, which leaves 40.50.
  financialService.processIFoodOnlineOrder(order(), { ...terms, payoutPlan: '1_week', anticipationEnabled: false });
  ask(FIVE_REAIS_LESS);
  settle({ status: 'ACCEPTED' }); // the restaurant has accepted in iFood's own portal
  expect(db.select().from(financialRecords).get()).toMatchObject({ amount: 45, netAmount: 40.5 });
});

test('an iFood refund is subtracted from the cash register only once, even if iFood reports the refund several times', () => {
  // The refunds are booked as movements of this cash session, so it has to be open first.
  cashierService.openSession({ initialFloat: 0, openedBy: 'Ana' });
  db.update(orders).set({ paymentMethod: 'ifood_online' }).run();
  const refund = (value: string) => ({ type: 'REFUND', metadata: { amount: { value } } });
  // These events are about three refunds: 12.50 in dispute d, 12.50 in dispute e, and 3.00. Some lack the dispute's id.
  const told = [['1250'], ['1250'], ['1250', 'd'], ['1250', 'e'], ['1250', 'd'], ['1250'], ['300']] as const;
  // The first event books 12.50. The second and third count as the same refund, the third adding
  // its id "d". Dispute "e" is a new refund despite the equal amount. The next two are repeats,
  // and 300 cents is new because no earlier refund had that amount.
  for (const [value, disputeId] of told) {
    settle({ disputeId, status: 'ACCEPTED', selectedAlternative: refund(value) });
  }
  const refunds = db.select().from(cashMovements).where(eq(cashMovements.type, 'cashout')).all();
  expect(refunds.map(({ amount }) => amount)).toEqual([12.5, 12.5, 3]);
});

test('staff aren’t asked to answer a dispute if iFood has already reported its result', () => {
  settle({ status: 'REJECTED' });
  // The request arrives after its result. It fills in the missing action and message, but leaves
  // the dispute closed.
  ask({ action: 'CANCELLATION', message: 'Atraso' });
  expect(dispute()).toMatchObject({ status: 'REJECTED', action: 'CANCELLATION', message: 'Atraso' });
  expect(order().externalCancellationRequested).toBe(false);
  // The late request has been matched with its result by now, so a further one counts as new and
  // opens the dispute again.
  ask({ message: 'De novo' });
  expect(dispute().status).toBe('PENDING');
});

test('if iFood refuses the staff’s answer to a dispute, the order and the dispute stay unchanged', async () => {
  ask({ action: 'CANCELLATION' });
  status = 400;
  await expect(answer({ action: 'accept' })).rejects.toThrow('Prazo encerrado');
  // An unknown action is refused before anything is sent, which is why asked holds only the one
  // request that iFood turned down.
  await expect(answer({ action: 'delete' as 'accept' })).rejects.toThrow('Resposta desconhecida');
  expect(order().status).toBe('new');
  expect(dispute().status).toBe('PENDING');
  expect(asked).toHaveLength(1);
});

const REFUND = { type: 'REFUND', metadata: { amount: { value: '1250' } } };

// Each case gives the expected status, the words for the test's name, iFood's event and a pattern
// for the notice to staff. The pattern /^$/ means that no notice is shown. An accepted or rejected
// result gets a different status when it comes with a refund, which may be under either of two
// keys.
test.each([
  [
    'CONCLUDED',
    'the customer has accepted the offered refund',
    { status: 'ACCEPTED', selectedAlternative: REFUND },
    /^Pedido #a: Reembolso R\$\s12,50 aceito$/,
  ],
  [
    'ACCEPTED',
    'the cancellation was accepted',
    { status: 'ACCEPTED' },
    /^A disputa do pedido #a foi ACEITA pelo iFood\.$/,
  ],
  [
    'ALTERNATIVE_REJECTED_BY_CUSTOMER',
    'the customer has refused the offered refund',
    { status: 'REJECTED', selectedDisputeAlternative: REFUND },
    /recusou sua/,
  ],
  [
    'ALTERNATIVE_PROPOSED',
    'the offered refund was sent to the customer',
    { status: 'ALTERNATIVE_REPLIED', selectedAlternative: REFUND },
    /enviou sua proposta/,
  ],
  ['UNKNOWN', 'the result is unknown', { status: 'UNKNOWN' }, /^$/],
  ['RESOLVED', 'the dispute has ended, without saying how', { reason: 'null' }, /^$/],
  ['MEDIATED', 'the dispute was mediated', { status: 'MEDIATED' }, /^$/],
])('a dispute’s status becomes "%s" when iFood reports that %s', (ended, _report, event, notice) => {
  ask({ action: 'CANCELLATION', message: 'Atraso' });
  const announced = recordAnnouncements();
  // The result comes under another id than the request. It is still matched with the order's open
  // dispute, which takes over the new id and keeps its message.
  settle({ disputeId: 'another id', ...event });
  expect(dispute()).toMatchObject({ status: ended, externalDisputeId: 'another id', message: 'Atraso' });
  expect(order().externalCancellationRequested).toBe(false);
  // Announcements without a message add nothing to the list, so the joined text is empty if staff
  // were shown no notice.
  const notices = announced.flatMap(({ payload }) => (payload as { message?: string } | null)?.message ?? []);
  expect(notices.join()).toMatch(notice);

  // These two results don't count as unread, unlike the others in the table.
  const isNoNews = ['ALTERNATIVE_REJECTED_BY_CUSTOMER', 'MEDIATED'].includes(ended);
  expect(ifoodService.countPendingDisputes().resolvedUnread).toBe(isNoNews ? 0 : 1);
  ifoodService.acknowledgeDispute({ id: 1 });
  // Acknowledging twice adds one event only, so the history holds the request, the result and a
  // single acknowledgement.
  ifoodService.acknowledgeDispute({ id: 1 });
  expect(ifoodService.countPendingDisputes().resolvedUnread).toBe(0);
  expect(dispute().events).toHaveLength(3);
});

test('a customer’s photo in a dispute is downloaded only if it is stored on iFood’s own server', async () => {
  status = 200;
  const { base64 } = await ifoodService.fetchEvidence({ url: `${IFOOD_BASE_URL}/foto` });
  expect(base64).toMatch(/^data:.+;base64,/);
  // The first address merely contains iFood's URL in its path, so searching for that text would
  // not be enough to reject it. The second isn't a full URL.
  for (const url of [`https://mau.example/${IFOOD_BASE_URL}`, 'foto']) {
    await expect(ifoodService.fetchEvidence({ url })).rejects.toThrow('domínio não permitido');
  }
  // Only the permitted photo led to a request; the other two were rejected before fetch was
  // called.
  expect(asked).toHaveLength(1);
});
