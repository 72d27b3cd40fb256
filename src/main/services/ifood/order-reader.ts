/*
 * Checks the raw details of one iFood order against a zod schema and turns them into the
 * `IncomingOrder` form. `readIfoodOrder` parses first and maps afterwards, so its helpers work
 * with typed values. A broken customer, delivery, takeout or payments object becomes null and
 * broken totals become zeros, so such a defect alone doesn't stop the order from being read.
 * Nothing is stored or sent here.
 */
import type { NewOrderExtra } from '@shared/channels/orders';
import { roundToCents } from '@shared/utils/money';
import { z } from 'zod';

import { listOf, number, personName, quantity, record, nonEmptyListOf, text } from '../marketplaces/fields';
import type { IncomingLine, IncomingOrder } from '../marketplaces/intake';

/**
 * Keeps a missing amount apart from 0, which `readLine`, `extraOf` and the payment status rely on:
 * null stays null instead of being coerced to 0, "12.5" becomes 12.5 and "abc" becomes null.
 */
const maybeNumber = z.coerce.number().nullish().catch(null);
const choice = z.object({ name: text, price: number, unitPrice: maybeNumber, quantity });
const item = z.object({
  externalCode: text,
  name: text,
  unitPrice: number,
  quantity,
  totalPrice: maybeNumber,
  observations: text,
  options: listOf(choice.extend({ customizations: listOf(choice) })),
});
/**
 * Loose, so that keys not listed here survive parsing and reach `paymentDetails`, which holds the
 * methods as JSON.
 */
const paymentMethod = z.looseObject({
  method: text,
  type: text,
  card: z.object({ brand: text }).nullish().catch(null),
  cash: z.object({ changeFor: number }).nullish().catch(null),
});

const ifoodOrder = z.object({
  displayId: text,
  orderStatus: text,
  orderType: text,
  orderTiming: text,
  pickupCode: text,
  notes: text,
  customer: z
    .object({ name: personName, documentNumber: text, phone: z.object({ number: text }).nullish().catch(null) })
    .nullish()
    .catch(null),
  delivery: z
    .object({ deliveryDateTime: text, pickupCode: text, observations: text, deliveryAddress: record })
    .nullish()
    .catch(null),
  takeout: z.object({ takeoutDateTime: text }).nullish().catch(null),
  total: z
    .object({ subTotal: number, orderAmount: number, deliveryFee: number, additionalFees: number, benefits: number })
    .catch({ subTotal: 0, orderAmount: 0, deliveryFee: 0, additionalFees: 0, benefits: 0 }),
  benefits: listOf(z.unknown()),
  payments: z
    .object({ pending: maybeNumber, methods: listOf(paymentMethod) })
    .nullish()
    .catch(null),
  /** Required, because an order without items can't be prepared. */
  items: nonEmptyListOf(item),
});
type IFoodOrder = z.output<typeof ifoodOrder>;
type PaymentMethod = z.output<typeof paymentMethod>;

/** Converts iFood's order details into the common form for all marketplaces. */
export function readIfoodOrder(externalId: string, details: unknown): IncomingOrder {
  const order = ifoodOrder.parse(details);
  const { customer, delivery, takeout, total, payments } = order;
  // Only a `pending` of exactly 0 counts as paid, so an order without payments stays pending. With
  // R$ 40 pending of R$ 100, `paidOnline` is 60. It is 0 for a fully paid order, where the status
  // already says so, and can't become negative if more is pending than the total.
  const methods = payments?.methods ?? [];
  return {
    source: 'ifood',
    externalId,
    displayId: order.displayId ?? null,
    customer: {
      name: customer?.name ?? null,
      phone: customer?.phone?.number ?? null,
      nameless: 'Cliente iFood',
    },
    fields: {
      externalStatus: order.orderStatus || 'PLACED',
      customerDocument: customer?.documentNumber,
      orderType: order.orderType?.toLowerCase() === 'delivery' ? 'delivery' : 'pickup',
      orderTiming: order.orderTiming,
      deliveryDateTime: delivery?.deliveryDateTime || takeout?.takeoutDateTime,
      pickupCode: delivery?.pickupCode || order.pickupCode,
      subtotal: total.subTotal,
      total: total.orderAmount,
      deliveryFee: total.deliveryFee,
      additionalFees: total.additionalFees,
      benefits: total.benefits,
      benefitsDetails: JSON.stringify(order.benefits),
      paymentMethod: paymentText(methods),
      paymentStatus: payments?.pending === 0 ? 'paid' : 'pending',
      paidOnline: payments?.pending ? Math.max(0, roundToCents(total.orderAmount - payments.pending)) : 0,
      changeFor: methods.find(({ cash }) => cash?.changeFor)?.cash?.changeFor ?? 0,
      paymentDetails: JSON.stringify(methods),
      addressSnapshot: JSON.stringify(delivery?.deliveryAddress ?? {}),
      deliveryObservations: delivery?.observations,
      notes: notesOf(order),
    },
    lines: order.items.map(readLine),
  };
}

/**
 * Takes iFood's `totalPrice`, even if it is 0, and multiplies only if it is missing: 2 × 26 gives
 * 52. The two levels of options become one flat list, in which customizations directly follow
 * their option and only the mark before the name still shows the level.
 */
function readLine({
  externalCode,
  name,
  unitPrice,
  quantity,
  totalPrice,
  observations,
  options,
}: z.output<typeof item>) {
  return {
    item: { code: externalCode, name: name || 'Item sem nome' },
    unitPrice,
    quantity,
    subtotal: totalPrice ?? roundToCents(unitPrice * quantity),
    notes: observations ?? null,
    extras: options.flatMap((option) => [
      extraOf(option),
      ...option.customizations.map((customization) => extraOf(customization, '↳ ')),
    ]),
  } satisfies IncomingLine;
}

/**
 * Prefers the price of one piece, because `price` can cover the whole quantity: Bacon with
 * quantity 2, `unitPrice` 3 and `price` 6 gives 3.
 */
const extraOf = ({ name, price, unitPrice, quantity }: z.output<typeof choice>, mark = ''): NewOrderExtra => ({
  name: mark + (name || 'Opção sem nome'),
  price: unitPrice ?? price,
  quantity,
});

/** Puts iFood's order number before the notes, where `ifoodNumber` finds it: "[IFOOD #1234] Sem cebola". */
function notesOf({ displayId, notes }: IFoodOrder): string | null {
  // `trim` removes the space that is left after the bracket if the order has no notes.
  return displayId ? `[IFOOD #${displayId}] ${notes ?? ''}`.trim() : (notes ?? null);
}

const METHODS = new Map<string | null | undefined, string>([
  ['CASH', 'dinheiro'],
  ['CARD', 'cartão'],
  ['ONLINE', 'online'],
  ['DEBIT', 'débito'],
  ['CREDIT', 'crédito'],
  ['VOUCHER', 'voucher'],
]);

/** Joins the methods, as in "dinheiro + débito visa". An order without a payment method counts as paid online. */
function paymentText(methods: PaymentMethod[]): string {
  // Joining an empty list gives an empty string, so `||` is needed here; `??` would let it
  // through.
  return methods.map(methodText).join(' + ') || 'ifood_online';
}

function methodText({ method, card, type }: PaymentMethod): string {
  const name = METHODS.get(method) ?? 'outros';
  if (method === 'CASH') return name;
  // A missing brand or type is dropped without leaving a double space: CREDIT, VISA and ONLINE
  // give "crédito visa online", and an unknown method alone gives "outros".
  return [name, card?.brand, type].flatMap((word) => (word ? word.toLowerCase() : [])).join(' ');
}
