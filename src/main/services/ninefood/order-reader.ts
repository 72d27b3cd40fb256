/*
 * Reads a 99Food order in two steps: a zod schema brings the loosely typed details into a known
 * form, and `readNinefoodOrder` then maps the result onto the marketplaces' shared order. The
 * schema turns cents into reais and protected names into null, so the mapping works with finished
 * values. Separate helpers derive the amounts, the payment and each line. Nothing is stored here:
 * the caller gets a plain object, or an error if the details don't fit the schema.
 */
import { isRecord } from '@shared/utils/json';
import { roundToCents } from '@shared/utils/money';
import { z } from 'zod';

import { listOf, number, personName, quantity, record, nonEmptyListOf, text } from '../marketplaces/fields';
import type { IncomingLine, IncomingOrder } from '../marketplaces/intake';

/**
 * Goes out twice: as the customer's name if there is none, and always as `nameless` beside it.
 */
const NAMELESS = 'Cliente 99Food';
/** 99Food sends the text "privacy protection" in place of a protected customer's name and address. */
const unlessProtected = (value: string | null | undefined) => (value === 'privacy protection' ? null : value);

/**
 * Turns cents into reais, for example 2488 into 24.88. A missing amount ends up as 0, which is why
 * the code below picks between amounts with `||` and not with `??`.
 */
const cents = number.transform((amount) => roundToCents(amount / 100));

/**
 * An extra and a dish share these three fields, so the dish's schema extends this one.
 */
const option = z.object({ name: text, sku_price: cents, amount: quantity });
const item = option.extend({
  app_item_id: text,
  total_price: cents,
  remark: text,
  sub_item_list: listOf(option),
});

/**
 * An unreadable `delivery` or `receive_address` becomes null, so a damaged address doesn't cost
 * the restaurant the order. `order_items` has no such fallback: without items, parsing throws. The
 * payment codes and `fulfillment_mode` are read as text, so that 1 and "1" compare alike further
 * down.
 */
const ninefoodOrder = z.object({
  order_index: text,
  remark: text,
  pay_type: text,
  pay_method: text,
  pay_channel: text,
  handover_code: text,
  pickupCode: text,
  delivery: z.object({ pickupCode: text }).nullish().catch(null),
  fulfillment_mode: text,
  change_for: cents,
  shop_paid_money: cents,
  price: record.pipe(
    z.object({
      order_price: cents,
      real_price: cents,
      real_pay_price: cents,
      delivery_price: cents,
      items_discount: cents,
      delivery_discount: cents,
    }),
  ),
  receive_address: z
    .object({
      name: personName.transform(unlessProtected),
      phone: text,
      poi_address: text.transform(unlessProtected),
      city: text,
      poi_lat: text,
      poi_lng: text,
    })
    .nullish()
    .catch(null),
  order_items: nonEmptyListOf(item),
});
type NineFoodOrder = z.output<typeof ninefoodOrder>;

/** The `fulfillment_mode` of an order that the customer picks up. */
const PICKUP = '1';

/** Converts an order's details from 99Food's format into the one that all marketplaces share. */
export function readNinefoodOrder(externalId: string, details: unknown): IncomingOrder {
  // The fields may lie inside `order_info` or directly in the details. If there is no
  // `order_info`, the details themselves are parsed, and anything unusable fails there.
  const order = ninefoodOrder.parse(isRecord(details) && isRecord(details.order_info) ? details.order_info : details);
  const { receive_address: receiver } = order;
  // An empty `order_index` also falls back to the start of the external id: "5764607523034880001"
  // gives "576460".
  const displayId = order.order_index || externalId.slice(0, 6);
  return {
    source: '99food',
    externalId,
    displayId,
    customer: { name: receiver?.name || NAMELESS, phone: phoneOf(receiver?.phone), nameless: NAMELESS },
    fields: {
      externalStatus: 'PLACED',
      orderType: order.fulfillment_mode === PICKUP ? 'pickup' : 'delivery',
      ...amountsOf(order),
      ...paymentOf(order),
      changeFor: order.change_for || order.shop_paid_money,
      pickupCode: order.handover_code || order.pickupCode || order.delivery?.pickupCode,
      addressSnapshot: JSON.stringify({
        street: receiver?.poi_address ?? undefined,
        city: receiver?.city ?? undefined,
        latitude: receiver?.poi_lat ?? undefined,
        longitude: receiver?.poi_lng ?? undefined,
      }),
      notes: `[99FOOD #${displayId}] ${order.remark ?? ''}`.trim(),
    },
    lines: order.order_items.map(readLine),
  };
}

/**
 * Returns null for a number with hidden digits, such as "000****1406", because several customers may share the visible
 * digits.
 */
const phoneOf = (phone: string | null | undefined): string | null => (phone?.includes('*') ? null : (phone ?? null));

/**
 * The delivery discount counts only up to the delivery fee. With a fee of 5 and a delivery
 * discount of 8, the discount grows by 5; with a fee of 0, it grows by nothing.
 */
function amountsOf({ price }: NineFoodOrder) {
  const { order_price: subtotal, delivery_price: deliveryFee } = price;
  // If 99Food's courier delivers, the restaurant's delivery fee is 0, and 99Food pays for the delivery discount.
  const discount = roundToCents(price.items_discount + Math.min(price.delivery_discount, deliveryFee));
  // 99Food's own totals take precedence, and 0 counts as not given. Only without both is the total
  // calculated: 54.60 + 0 - 24.88 = 29.72. Rounding removes the floating-point remainder of the
  // sum.
  const total = price.real_pay_price || price.real_price || roundToCents(subtotal + deliveryFee - discount);
  return { subtotal, deliveryFee, discount, total };
}

/**
 * The subtotal is 99Food's `total_price`, not the unit price times the quantity. Extras keep their
 * own price and quantity and aren't added to it here.
 */
const readLine = (line: z.output<typeof item>): IncomingLine => ({
  item: { productId: line.app_item_id, ninefoodItem: line.app_item_id, name: line.name || 'Item sem nome' },
  unitPrice: line.sku_price,
  quantity: line.amount,
  subtotal: line.total_price,
  notes: line.remark ?? null,
  extras: line.sub_item_list.map(({ name, sku_price: price, amount }) => ({
    name: name || 'Opção sem nome',
    price,
    quantity: amount,
  })),
});

/**
 * Cash and card are still to be collected from the customer, so they start as pending. The wallet
 * and online payments count as paid.
 */
const CASH = { paymentMethod: 'dinheiro', paymentStatus: 'pending' } as const;
const CARD = { paymentMethod: 'cartão (POS)', paymentStatus: 'pending' } as const;
const WALLET = { paymentMethod: 'carteira (DiDi Wallet)', paymentStatus: 'paid' } as const;
const ONLINE = { paymentMethod: '99food_online', paymentStatus: 'paid' } as const;

/**
 * Prefers `pay_type` and looks at the method and the channel only if it is missing. Whatever isn't
 * recognised as a payment on delivery counts as paid online.
 */
function paymentOf({ pay_type: type, pay_method: method, pay_channel: channel }: NineFoodOrder) {
  // The keys 2, 3 and 4 are text at run time, as in any object, so the text in `type` finds them.
  // Other values, such as "9", give `ONLINE`.
  if (type) return { 2: CASH, 3: CARD, 4: WALLET }[type] ?? ONLINE;
  // Both fields are needed to recognise an offline payment: "OFFLINE" without a channel still
  // counts as online.
  if (!method || !channel || method === '0' || method.toUpperCase() === 'ONLINE') return ONLINE;
  // For an offline payment, channel 153 means cash, and any other, such as 1, means card.
  return channel === '153' ? CASH : CARD;
}
