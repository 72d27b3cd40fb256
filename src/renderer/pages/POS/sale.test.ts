/*
 * Checks the calculations behind the sale screen with plain data, without rendering anything. The
 * fixtures build on one another: one burger costs 29.9 plus 5 for bacon and 0 for egg, so 34.9,
 * and the shared delivery sale holds two of them, which gives the subtotal 69.8 in the later
 * tests. Those tests override single fields of that sale by spreading it, so a changed price or
 * quantity in a fixture shifts the expected amounts further down.
 */
import { addLine, type CartLine, changeLine } from '@renderer/components/Sale/cart';
import type { Customer } from '@shared/types/records';
import { expect, test } from 'vitest';

import { addressSnapshot, atMenuPrices, finalizeRequest, type Sale, startSale, totalsOf } from './sale';

const FEE = 7.5;
const bacon = { name: 'Bacon', price: 5, quantity: 1 };
/**
 * Costs nothing, so leaving it out wouldn't change a total. Only the comparison of extras notices
 * it.
 */
const egg = { name: 'Ovo', price: 0, quantity: 1 };
const burger: CartLine = {
  productId: 1,
  productName: 'X-Tudo',
  unitPrice: 29.9,
  quantity: 1,
  extras: [bacon, egg],
  notes: '',
};

test.each([
  ['equal extras in a different sequence only raise the quantity', { extras: [egg, bacon] }, [3]],
  ['other notes make a new line', { notes: 'sem cebola' }, [1, 2]],
  ['more of an extra makes a new line', { extras: [{ ...bacon, quantity: 2 }, egg] }, [1, 2]],
  ['another product makes a new line', { productId: 2 }, [1, 2]],
])(
  'adding a product to the cart raises an existing line’s quantity only if extras and notes are equal: %s',
  (_what, changes, quantities) => {
    // The added line brings quantity 2 to an existing 1. Merged, that is one line with 1 + 2 = 3;
    // otherwise the old line keeps 1 and the new one follows with 2.
    const lines = addLine([burger], { ...burger, quantity: 2, ...changes });
    expect(lines.map(({ quantity }) => quantity)).toEqual(quantities);
  },
);

test('if menu prices change, the products in an open cart get the new prices, but their extras keep the old ones', () => {
  // The second line has no product id. It is looked up under 0, finds no menu price and therefore
  // keeps its 29.9.
  const sale = { ...startSale(new URLSearchParams()), lines: [burger, { ...burger, productId: null }] };
  // 20 + 5 for the repriced burger, and 29.9 + 5 = 34.9 for the other. The sale is a pickup, so
  // FEE isn't part of the total.
  expect(totalsOf(atMenuPrices(sale, [{ id: 1, price: 20 }]), FEE).total).toBe(25 + 34.9);
});

test('a line whose quantity is set to 0 is removed from the cart', () => {
  // `toMatchObject` also compares the length of arrays, so this fails if the first line is still
  // there.
  expect(changeLine([burger, { ...burger, notes: 'sem cebola' }], 0, { quantity: 0 })).toMatchObject([
    { notes: 'sem cebola' },
  ]);
});

test.each([
  ['', 'pickup', null],
  ['type=eat_in', 'pickup', null],
  ['type=delivery', 'delivery', null],
  ['mode=table&table=7&type=delivery', 'table', 7],
  ['mode=table&table=abc', 'pickup', null], // no valid table number: no screen would show a table's order without one
])(
  'a link to the sale page can set the order’s type and table: "/pos?%s" starts a "%s" order for table %s',
  (query, orderType, tableNumber) => {
    // "abc" becomes NaN and a missing number becomes 0, and both end as null. Without a table
    // number, "mode=table" has no effect, and the type falls back to pickup.
    expect(startSale(new URLSearchParams(query))).toMatchObject({ orderType, tableNumber });
  },
);

/**
 * Customers keep their addresses as one string, usually a JSON list. The cast allows leaving out
 * the fields that these tests don't need.
 */
const customer = (addresses: string) => ({ id: 3, name: 'Maria', addresses }) as Customer;

test.each([
  ['the default address', '[{"street":"Antiga"},{"street":"Nova","default":true}]', '{"street":"Nova","default":true}'],
  ['the first address if none is the default', '[{"street":"Antiga"},{"street":"Outra"}]', '{"street":"Antiga"}'],
  ['an address that an older version stored as plain text', 'Rua das Flores, 12', 'Rua das Flores, 12'],
  ['null for a customer without an address', '[]', null],
])('a delivery order gets the address that is stored for its customer: %s', (_what, addresses, snapshot) => {
  expect(addressSnapshot(customer(addresses))).toBe(snapshot);
});

/**
 * The discount of 10 differs on purpose from the 7.3 in PAYMENT, so the expected totals show which
 * of the two was used.
 */
const sale: Sale = {
  ...startSale(new URLSearchParams('type=delivery')),
  lines: [{ ...burger, quantity: 2 }],
  discount: 10,
  pickupName: 'João',
  customer: customer('[{"street":"Nova"}]'),
};

test('the total of a delivery includes the delivery fee, and that of a pickup doesn’t', () => {
  // 2 × 34.9 = 69.8, then + 7.5 − 10 = 67.3. Without the fee it is 59.8.
  expect(totalsOf(sale, FEE)).toEqual({ subtotal: 69.8, deliveryFee: 7.5, total: 67.3 });
  expect(totalsOf({ ...sale, orderType: 'pickup' }, FEE)).toEqual({ subtotal: 69.8, deliveryFee: 0, total: 59.8 });
});

/**
 * `as const` keeps "cash" and "pending" as literal types, which a plain object would widen to
 * string.
 */
const PAYMENT = {
  paymentMethod: 'cash',
  paymentStatus: 'pending',
  discount: 7.3,
  serviceFee: 0,
  changeFor: 100,
} as const;

test('a delivery order is sent to the hub with its payment, customer and address', () => {
  // The payment's discount counts here, not the sale's: 69.8 + 7.5 − 7.3 = 70.
  expect(finalizeRequest(sale, FEE, PAYMENT).order).toEqual({
    orderType: 'delivery',
    tableNumber: null,
    paymentMethod: 'cash',
    paymentStatus: 'pending',
    changeFor: 100,
    subtotal: 69.8,
    discount: 7.3,
    deliveryFee: 7.5,
    serviceFee: 0,
    total: 70,
    customerId: 3,
    externalCustomerName: 'Maria',
    addressSnapshot: '{"street":"Nova"}',
  });
});

test('a pickup order is sent to the hub with the customer’s name that staff typed, and without an address', () => {
  // Maria is still set as the customer, with an address, but a pickup uses neither her name nor
  // her address. The total is 69.8 − 7.3 = 62.5.
  expect(finalizeRequest({ ...sale, orderType: 'pickup' }, FEE, PAYMENT).order).toMatchObject({
    externalCustomerName: 'João',
    addressSnapshot: null,
    total: 62.5,
  });
});

test('a table’s order is sent to the hub without a payment, discount, delivery fee or address', () => {
  // No payment is passed, so discount and service fee default to 0, and the sale's own discount of
  // 10 stays out of the request.
  const order = finalizeRequest({ ...sale, orderType: 'table', tableNumber: 7 }, FEE).order;
  expect(order).toMatchObject({ tableNumber: 7, paymentMethod: null, paymentStatus: 'pending', changeFor: null });
  expect(order).toMatchObject({ subtotal: 69.8, total: 69.8, discount: 0, deliveryFee: 0, addressSnapshot: null });
});
