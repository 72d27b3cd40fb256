/*
 * Checks how `readNinefoodOrder` turns 99Food's raw details into the shared order format. The
 * tests spread a few fields over `DETAILS`, whose single item meets the demand for at least one,
 * and compare only the fields in question. Some pass the details bare and others wrap them in
 * `order_info`, so both shapes are covered. Amounts go in as cents and come out in reais.
 */
import { expect, test } from 'vitest';

import { readNinefoodOrder } from './order-reader';

/**
 * One price is text and the other a number. The test for missing quantities expects 7 for both, so
 * the reader has to accept either form.
 */
const DETAILS = { order_items: [{ name: 'Suco', sku_price: '700', total_price: 700 }] };

// The first three rows show that `pay_type` decides alone: with 4, the missing channel doesn't
// matter, and the unlisted 9 counts as paid online. The other rows leave it out, so the method and
// the channel decide.
test.each([
  [{ pay_type: 3 }, 'cartão (POS)', 'pending'],
  [{ pay_type: 4, pay_method: 'OFFLINE' }, 'carteira (DiDi Wallet)', 'paid'],
  [{ pay_type: 9 }, '99food_online', 'paid'],
  [{ pay_method: 'online', pay_channel: 150 }, '99food_online', 'paid'],
  [{ pay_method: 0, pay_channel: 153 }, '99food_online', 'paid'],
  [{ pay_method: 'OFFLINE', pay_channel: 153 }, 'dinheiro', 'pending'],
  [{ pay_method: 'OFFLINE', pay_channel: 1 }, 'cartão (POS)', 'pending'],
  [{}, '99food_online', 'paid'],
])(
  'the payment method and status of a 99Food order are read from its payment fields: %j gives "%s", %s',
  (payment, paymentMethod, paymentStatus) => {
    expect(readNinefoodOrder('1', { ...DETAILS, ...payment }).fields).toMatchObject({ paymentMethod, paymentStatus });
  },
);

test('if 99Food hides a customer’s name, phone number and address, the order is stored without them', () => {
  const [name, phone] = ['privacy protection', '000****1406'];
  const receive_address = { name, phone, poi_address: name };
  const order = readNinefoodOrder('1', { order_info: { ...DETAILS, receive_address } });
  expect(order.customer).toMatchObject({ name: 'Cliente 99Food', phone: null });
  expect(order.fields.addressSnapshot).toBe('{}');
});

// There is no `delivery_price`, so the fee is 0 and the 400 is ignored: 54.60 - 24.88 = 29.72.
test('if 99Food’s own courier delivers an order, a discount on the delivery fee doesn’t lower the order’s total', () => {
  const price = { order_price: 5460, items_discount: 2488, delivery_discount: 400, shop_paid_money: 0 };
  const { fields } = readNinefoodOrder('1', { order_info: { ...DETAILS, price } });
  expect(fields).toMatchObject({ subtotal: 54.6, deliveryFee: 0, discount: 24.88, total: 29.72 });
});

// In the first row `change_for` is 0, which counts as not given, so the 5000 cents of
// `shop_paid_money` become 50.
test.each([
  ['delivery, R$ 50', { fulfillment_mode: 0, change_for: 0, shop_paid_money: 5000 }, 'delivery', 50],
  ['pickup, R$ 100', { fulfillment_mode: 1, change_for: 10_000 }, 'pickup', 100],
])(
  'ZarnFood reads a 99Food order’s type (delivery or pickup) and the cash that the customer will hand over: %s',
  (_order, details, orderType, changeFor) => {
    expect(readNinefoodOrder('1', { ...DETAILS, ...details }).fields).toMatchObject({ orderType, changeFor });
  },
);

// Without an `order_index`, the first six characters of the id become the order's number. A
// `real_pay_price` of 0 gives way to `real_price`, hence 37.
test('if a 99Food order has no customer and no quantities, the customer is "Cliente 99Food" and each quantity is 1', () => {
  const order = readNinefoodOrder('5764607523034880001', {
    ...DETAILS,
    price: { real_pay_price: 0, real_price: 3700 },
  });
  expect(order).toMatchObject({
    customer: { name: 'Cliente 99Food', phone: null },
    fields: { total: 37, notes: '[99FOOD #576460]' },
    lines: [{ unitPrice: 7, quantity: 1, subtotal: 7, extras: [] }],
  });
});

test('a 99Food order without a list of items is refused', () => {
  expect(() => readNinefoodOrder('1', {})).toThrow('order_items');
});
