import type { CloseBillResult } from '@renderer/components/Orders/PaymentModal';
import type { Invoke } from '@shared/channels';
import type { Order } from '@shared/types/records';
import { expect, test } from 'vitest';

import type { ShownOrder } from '../../components/Orders/order-details';
import { createOrderActions } from './order-actions';

const CASH: CloseBillResult = {
  paymentMethod: 'cash',
  discount: 0,
  serviceFee: 0,
  changeFor: null,
  paymentStatus: 'paid',
};

/**
 * An order board with one order and a simulated back end. `seen` holds the requested changes and the open dialogs.
 * `refuses` is the channel whose requests are refused.
 */
function openBoard(fields: Partial<Order>, { refuses = '' } = {}) {
  const order = {
    id: 7,
    source: 'counter',
    paymentStatus: 'pending',
    status: 'new',
    orderType: 'pickup',
    serviceFee: 0,
    ...fields,
  } as ShownOrder;
  const seen = {
    changes: [] as unknown[],
    question: null as string | null,
    details: { ...order } as ShownOrder | null,
  };
  let readings = 0;
  const invoke = async (channel: string, request: { status?: Order['status'] }) => {
    if (channel === 'orders:get') return order;
    if (refuses === channel)
      return { success: false, error: 'Status transition not allowed', code: 'status_not_allowed' };
    seen.changes.push(request.status ?? channel);
    return { success: true };
  };
  const actions = createOrderActions({
    invoke: invoke as Invoke,
    reload: async () => {
      readings++;
    },
    setDetails: (next) => (seen.details = typeof next === 'function' ? next(seen.details) : next),
    ask: (question) => (seen.question = question?.name ?? null),
  });
  return { order, actions, seen, readings: () => readings };
}

const SCHEDULED = { orderTiming: 'SCHEDULED', deliveryDateTime: '2026-12-25T22:30:00Z' };
const WITH_CODE = { source: 'ifood', handshakeValidationType: 'CODE', paymentStatus: 'paid' } as const;

test.each<[string, string, Partial<Order>]>([
  ['a new order', 'confirmed', {}],
  ['a confirmed order', 'preparing', { status: 'confirmed' }],
  ['a scheduled order without a time', 'preparing', { status: 'confirmed', orderTiming: 'SCHEDULED' }],
  ['an unpaid order of a table', 'delivered', { status: 'ready', orderType: 'table' }], // the guests pay later
  ['a paid pickup', 'delivered', { status: 'ready', paymentStatus: 'paid' }],
  ['an unpaid delivery that is ready', 'delivering', { status: 'ready', orderType: 'delivery' }],
  ['a delivery that needs its code only later', 'delivering', { status: 'ready', orderType: 'delivery', ...WITH_CODE }],
])('the button on an order’s card moves the order to its next status: %s becomes "%s"', async (_, status, fields) => {
  const { order, actions, seen } = openBoard(fields);
  await actions.pressCardButton(order);
  expect(seen).toMatchObject({ changes: [status], question: null });
});

test.each<[string, string, Partial<Order>]>([
  ['an order scheduled for later', 'preparation', { status: 'confirmed', ...SCHEDULED }],
  ['an unpaid pickup', 'payment', { status: 'ready' }],
  ['an unpaid delivery that has arrived', 'payment', { status: 'delivering', orderType: 'delivery' }],
  [
    'an arrived delivery for which iFood requires a code',
    'deliveryCode',
    { status: 'delivering', orderType: 'delivery', ...WITH_CODE },
  ],
])(
  'the button on an order’s card opens a dialog if staff must enter or confirm something first: %s opens "%s"',
  async (_, dialog, fields) => {
    const { order, actions, seen } = openBoard(fields);
    await actions.pressCardButton(order);
    expect(seen).toMatchObject({ changes: [], question: dialog });
  },
);

test('staff who start preparing a scheduled order in its details dialog aren’t asked whether they are sure', async () => {
  const { order, actions, seen } = openBoard({ status: 'confirmed', ...SCHEDULED });
  await actions.advance(order);
  expect(seen).toMatchObject({ changes: ['preparing'], question: null });
});

test('paying an order that is out for delivery also marks it as delivered', async () => {
  const { order, actions, seen } = openBoard({ status: 'delivering', orderType: 'delivery' });
  await actions.pay(order, CASH);
  expect(seen).toMatchObject({ changes: ['orders:pay', 'delivered'], question: null, details: null });
});

test('after the payment of an iFood order that needs a delivery code, staff are asked for the code', async () => {
  const unpaid = { ...WITH_CODE, paymentStatus: 'pending' } as const;
  const { order, actions, seen } = openBoard({ ...unpaid, status: 'delivering', orderType: 'delivery' });
  await actions.pay(order, CASH);
  expect(seen).toMatchObject({ changes: ['orders:pay'], question: 'deliveryCode' });
});

test('an order that was already paid on another computer can’t be paid a second time', async () => {
  const stale = openBoard({ status: 'delivering', orderType: 'delivery' });
  const shown = { ...stale.order };
  stale.order.paymentStatus = 'paid';
  await stale.actions.pressCardButton(shown);
  expect(stale.seen).toMatchObject({ question: null, details: null });
  await stale.actions.pay(shown, CASH);
  expect(stale.seen.changes).toEqual([]);
});

test('if staff choose payment on delivery ("Pagar na Entrega"), the order’s payment and status stay unchanged', async () => {
  const { order, actions, seen } = openBoard({ status: 'delivering', orderType: 'delivery' });
  await actions.pay(order, { ...CASH, paymentStatus: 'pending' });
  expect(seen.changes).toEqual([]);
});

test.each(['orders:updateStatus', 'orders:cancel', 'orders:pay'])(
  'if the hub refuses to change an order, the screen loads the order and the order board again: %s',
  async (refuses) => {
    const { order, actions, seen, readings } = openBoard({ status: 'ready', orderType: 'delivery' }, { refuses });
    const shown = { ...order };
    order.status = 'delivering';
    if (refuses === 'orders:updateStatus') await actions.pressCardButton(shown);
    if (refuses === 'orders:cancel') await actions.cancel(shown, 'Desistiu');
    if (refuses === 'orders:pay') await actions.pay(shown, CASH);
    expect(seen).toMatchObject({ changes: [], details: { status: 'delivering' } });
    expect(readings()).toBe(1);
  },
);
