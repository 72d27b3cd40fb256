/*
 * Checks which orders and dishes each kitchen station sees, and how urgent an order looks as time
 * passes. The times sit right on both sides of each limit, and `now` is passed in, so the results
 * don't depend on the real clock.
 */
import type { OrderLine, OrderListEntry } from '@shared/channels/orders';
import { expect, test } from 'vitest';

import { cardsOf, waitOf } from './cards';

/**
 * The casts allow lines and orders with just the fields that `cardsOf` reads. If it starts to read
 * others, they must be added here.
 */
const line = (productId: number | null, needsPreparation = true) => ({ productId, needsPreparation }) as OrderLine;
const order = (id: number, ...items: OrderLine[]) => ({ id, items }) as OrderListEntry;

const PIZZA = 1;
const BURGER = 2;
const SODA = 3;
const active = [
  order(40, line(PIZZA), line(BURGER), line(SODA, false)),
  order(41, line(SODA, false)), // nothing for the kitchen to do
  order(42, line(null)), // an item that a marketplace sold and that isn't in our menu
];
/**
 * Cancelled orders go through the same station filter as active ones, so the soda station doesn't
 * see order 39.
 */
const cancelled = [order(39, line(PIZZA))];

// A station also sees the dishes that other stations make for the same order, so that all of them are ready together.
test.each([
  [
    'all stations together see every order with a dish to prepare',
    undefined,
    { 40: [PIZZA, BURGER], 42: [null], 39: [PIZZA] },
  ],
  [
    'the pizza station sees an order’s other dishes if it contains a pizza',
    new Set([PIZZA]),
    { 40: [PIZZA, BURGER], 42: [null], 39: [PIZZA] },
  ],
  ['a station without dishes to prepare sees only items that are not in our menu', new Set([SODA]), { 42: [null] }],
])(
  'a kitchen station also sees the dishes that other stations make for the same order: %s',
  (_case, stationProducts, expected) => {
    // Reduces the cards to product ids by order id. Comparing objects ignores the order of their
    // keys, so the sequence of the cards isn't tested.
    const cards = cardsOf({ active, cancelled, stationProducts });
    expect(Object.fromEntries(cards.map(({ id, items }) => [id, items.map(({ productId }) => productId)]))).toEqual(
      expected,
    );
  },
);

test.each([
  ['after 9:59 minutes', '2026-12-25 20:50:01', 'fresh', 'há 10 minutos'],
  ['after 10 minutes', '2026-12-25 20:50:00', 'waiting', 'há 10 minutos'],
  ['after 19:59 minutes', '2026-12-25T20:40:01.000Z', 'waiting', 'há 20 minutos'],
  ['after 20 minutes', '2026-12-25T20:40:00.000Z', 'late', 'há 20 minutos'],
  ['a new order, if the screen’s clock is slow', '2026-12-25 21:03:00', 'fresh', 'há menos de um minuto'],
])(
  'the kitchen’s screen shows an order as "waiting" after 10 minutes and as "late" after 20: %s',
  (_case, createdAt, urgency, waitingTime) => {
    // The urgency and the text round differently: at 9:59 the text already says 10 minutes, but
    // the order is still "fresh". Times without a zone count as UTC, like those ending in Z.
    expect(waitOf({ createdAt }, new Date('2026-12-25T21:00:00Z'))).toEqual({ urgency, waitingTime });
  },
);

test.each([
  ['"fresh" a day before', '2026-12-26T22:00:00Z', 'fresh', 'em 1 dia'],
  ['"fresh" 61 minutes before', '2026-12-25T22:01:00Z', 'fresh', 'em cerca de 1 hora'],
  ['"waiting" 60 minutes before', '2026-12-25T22:00:00Z', 'waiting', 'em cerca de 1 hora'],
  ['"late" five minutes after', '2026-12-25T20:55:00Z', 'late', 'há cerca de 3 horas'],
])(
  'a scheduled order turns "waiting" on the kitchen’s screen an hour before delivery, and "late" after its delivery time: %s',
  (_case, deliveryDateTime, urgency, waitingTime) => {
    // Before the delivery time, the wait is measured to `deliveryDateTime`. Afterwards it is
    // measured from `createdAt`, so the last case gives 18:00 to 21:00, three hours, and not five
    // minutes.
    const order = { createdAt: '2026-12-25 18:00:00', orderTiming: 'SCHEDULED', deliveryDateTime };
    expect(waitOf(order, new Date('2026-12-25T21:00:00Z'))).toEqual({ urgency, waitingTime });
  },
);
