import { expect, test } from 'vitest';

import { readNinefoodOrder } from './order-reader';

const DETAILS = { order_items: [{ name: 'Suco', sku_price: '700', total_price: 700 }] };

test.each([
  [{ pay_type: 3 }, 'cartão (POS)', 'pending'],
  [{ pay_type: 4, pay_method: 'OFFLINE' }, 'carteira (DiDi Wallet)', 'paid'],
  [{ pay_type: 9 }, '99food_online', 'paid'],
  [{ pay_method: 'online', pay_channel: 150 }, '99food_online', 'paid'],
  [{ pay_method: 0, pay_channel: 153 }, '99food_online', 'paid'],
  [{ pay_method: 'OFFLINE', pay_channel: 153 }, 'dinheiro', 'pending'],
  [{ pay_method: 'OFFLINE', pay_channel: 1 }, 'cartão (POS)', 'pending'],
  [{}, '99food_online', 'paid'],
])('%j is paid as "%s"', (payment, paymentMethod, paymentStatus) => {
  expect(readNinefoodOrder('1', { ...DETAILS, ...payment }).fields).toMatchObject({ paymentMethod, paymentStatus });
});

test('an order that says little is read all the same', () => {
  const order = readNinefoodOrder('5764607523034880001', {
    ...DETAILS,
    price: { real_pay_price: 0, real_price: 3700 },
  });
  expect(order).toMatchObject({
    customer: { name: 'Cliente 99Food', phone: null },
    fields: { total: 37, notes: '[99FOOD #576460]' },
    lines: [{ unitPrice: 7, quantity: 1, subtotal: 7, extras: [] }],
  });
  expect(() => readNinefoodOrder('1', {})).toThrow('order_items');
});
