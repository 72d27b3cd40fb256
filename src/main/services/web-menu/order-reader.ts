/*
 * Turns a web order of unknown shape into the app's own order request, plus the customer's details
 * where they are useful. The schema `webOrder` comes first: it forgives odd texts but not invalid
 * amounts, since a wrong price must not slip through. `readWebOrder` then puts the request
 * together from general fields, money, fields that depend on the order type, and items. Nothing is
 * stored here.
 */
import { readInput } from '@main/utils/read-input';
import type { CreateOrderRequest } from '@shared/channels/orders';
import { MOST_MONEY } from '@shared/schemas/fields';
import type { OrderFields } from '@shared/schemas/orders';
import type { OrderType } from '@shared/types/values';
import { roundToCents, sumMoney } from '@shared/utils/money';
import { amountDue } from '@shared/utils/order-totals';
import { z } from 'zod';

import { readableName } from '../customers/names';
import { findProductId } from '../marketplaces/products';
import { webId } from './api';

/**
 * Never fails: the number 12 becomes "12", and a missing value or one of another type becomes an
 * empty text. Later code therefore tests for emptiness, not for null.
 */
const text = z
  .union([z.string(), z.number().transform(String)])
  .nullish()
  .catch(null)
  .transform((given) => given?.trim() ?? '');
const INVALID_AMOUNT = 'Um valor do pedido é inválido. Fale com o cliente e registre o pedido no ZarnFood.';

/** A missing amount counts as 0. An amount that isn't a number, such as "R$ 10", makes the order invalid. */
const amount = z
  .union([z.string(), z.number()], INVALID_AMOUNT)
  .nullish()
  .transform((given) => Number(given ?? 0))
  .pipe(z.number(INVALID_AMOUNT).nonnegative(INVALID_AMOUNT));
/**
 * `||` makes a quantity of 0 count as 1, just like a missing one.
 */
const quantity = z
  .union([z.string(), z.number()])
  .nullish()
  .transform((given) => Number(given || 1));
/**
 * A missing list counts as empty, but a single invalid item makes the whole order invalid.
 */
const listOf = <Item extends z.ZodType>(item: Item) =>
  z
    .array(item)
    .nullish()
    .transform((list) => list ?? []);

const webOrder = z.object({
  id: webId,
  type: text,
  name: text.transform(readableName),
  phone: text,
  address: text,
  neighborhood: text,
  tableNumber: text,
  items: listOf(
    z.object({
      localProductId: text,
      name: text,
      price: amount,
      quantity,
      notes: text,
      extras: listOf(z.object({ name: text, price: amount, quantity })),
    }),
  ),
  deliveryFee: amount,
  discount: amount,
  couponCode: text,
  paymentMethod: text,
  paymentChange: text,
});
type WebOrder = z.output<typeof webOrder>;
type WebItem = WebOrder['items'][number];

export interface ReadOrder {
  request: CreateOrderRequest;
  /** Null for orders at a table, and for orders without a phone number. */
  customer: { name: string; phone: string; address: string; neighborhood: string } | null;
}

/**
 * Any other type, or none, is read as a delivery.
 */
const ORDER_TYPES: Record<string, OrderType | undefined> = { TABLE: 'table', TAKE_AWAY: 'pickup' };

export function readWebOrder(record: unknown): ReadOrder {
  const order = readInput(webOrder, record);
  const orderType = ORDER_TYPES[order.type] ?? 'delivery';
  const { name, phone, address, neighborhood } = order;
  // All three variants are built, but only the one for this order's type is used. Table "7" gives
  // 7, and a text without a leading number gives null. Street "Rua A, 10" in "Centro" gives "Rua
  // A, 10, Bairro: Centro"; without a street, the neighborhood stands alone.
  const place: Record<OrderType, OrderFields> = {
    table: { status: 'confirmed', tableNumber: parseInt(order.tableNumber) || null },
    pickup: {},
    delivery: { addressSnapshot: address ? `${address}, Bairro: ${neighborhood}` : neighborhood || null },
  };
  return {
    request: {
      order: { ...fieldsOf(order), ...moneyOf(order, orderType === 'delivery'), orderType, ...place[orderType] },
      items: order.items.map(readItem),
    },
    customer: orderType === 'table' || !/\d/.test(phone) ? null : { name, phone, address, neighborhood },
  };
}

/**
 * `changeFor` holds only usable amounts: "50" gives 50, while 0 or nothing gives null. A text such
 * as "50,00" isn't a number for `Number`, so it gives null here and goes into the notes instead,
 * where staff can read it.
 */
const fieldsOf = ({ id, name, phone, paymentChange, ...order }: WebOrder): CreateOrderRequest['order'] => ({
  source: 'cardapio',
  externalId: String(id),
  externalCustomerName: name || null,
  externalCustomerPhone: phone || null,
  paymentMethod: order.paymentMethod || null,
  paymentStatus: 'pending',
  changeFor: isAmount(paymentChange) ? Number(paymentChange) || null : null,
  notes: notesOf({ paymentChange, ...order }),
});

/**
 * Comparisons with NaN are false, so text that isn't a number fails. An empty text counts as 0 and
 * passes, which keeps a needless line about change out of the notes.
 */
const isAmount = (given: string): boolean => Number(given) >= 0 && Number(given) <= MOST_MONEY;

/**
 * Each part is falsy if it doesn't apply and is then filtered out. Coupon "DEZ" with a discount of
 * 10 gives "Cupom: DEZ (-R$ 10.00)".
 */
function notesOf({ couponCode, discount, paymentChange }: Pick<WebOrder, 'couponCode' | 'discount' | 'paymentChange'>) {
  const coupon = couponCode && `Cupom: ${couponCode} (-R$ ${roundToCents(discount).toFixed(2)})`;
  const change = !isAmount(paymentChange) && `Troco para: ${paymentChange}`;
  return [coupon, change].filter(Boolean).join('\n') || null;
}

/**
 * The total is worked out from the items, because the schema reads no total from the web order. A
 * delivery fee sent with a pickup or table order is ignored.
 */
function moneyOf(order: WebOrder, isDelivery: boolean) {
  const subtotal = sumMoney(order.items.map(amountOf));
  const charges = { deliveryFee: isDelivery ? order.deliveryFee : 0, discount: roundToCents(order.discount) };
  return { subtotal, ...charges, total: amountDue(subtotal, { ...charges, serviceFee: 0 }) };
}

/**
 * An extra's price is added once, whatever its own quantity, and then multiplied by the dish's
 * units: a dish at 30 with extras at 4 and 2, ordered twice, gives (30 + 6) * 2 = 72.
 */
const amountOf = ({ price, quantity: units, extras }: WebItem): number =>
  (price + extras.reduce((sum, extra) => sum + extra.price, 0)) * units;

/**
 * `unitPrice` is the dish's price alone; the extras keep their own prices. Both must match what
 * `amountOf` adds up, or the lines would no longer explain the subtotal.
 */
const readItem = ({ localProductId, name, price, quantity: units, notes, extras }: WebItem) => ({
  // Looks up the product by its id and name, because the customer may have ordered from an older menu, where this id
  // was another dish.
  productId: findProductId({ productId: localProductId, name }),
  productName: name,
  unitPrice: price,
  quantity: units,
  notes: notes || null,
  // The web menu's price of an extra already covers all its pieces. So the quantity is 1, and the name shows the real
  // number.
  extras: extras.map((extra) => ({
    name: extra.quantity > 1 ? `${extra.quantity}x ${extra.name}` : extra.name,
    price: extra.price,
    quantity: 1,
  })),
});
