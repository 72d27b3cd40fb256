import type { CloseBillResult } from '@renderer/components/Orders/PaymentModal';
import type { CartLine } from '@renderer/components/Sale/cart';
import { formatCurrency } from '@renderer/lib/format';
import type { AiSession, OrderDraft } from '@shared/channels/ai';
import type { ConversationEntry } from '@shared/channels/conversations';
import type { FinalizeSaleRequest } from '@shared/channels/pos';
import { sumMoney } from '@shared/utils/money';
import { amountDue, linesTotal, lineTotal } from '@shared/utils/order-totals';

import { streetLine } from './address-lines';

/** The order in a chat, which the AI attendant and staff build together. */
export interface ChatOrder extends Pick<OrderDraft, 'orderId' | 'address' | 'paymentMethod' | 'changeFor'> {
  lines: CartLine[];
  /** Null until it is known whether the order is delivered or picked up. */
  orderType: OrderDraft['orderType'] | null;
  subtotal: number;
  /** Null if no delivery fee applies, for example to a pickup. 0 if the delivery is free. */
  deliveryFee: number | null;
  total: number;
}

export const readLines = ({ cart }: AiSession): CartLine[] =>
  cart.map(({ notes, extras, ...line }) => ({ ...line, notes: notes ?? '', extras: extras ?? [] }));

export function readOrder(session: AiSession, restaurantFee: number): ChatOrder {
  const draft = session.state.orderData ?? {};
  const { orderId = null, orderType = null, address = null, paymentMethod = null, changeFor = null } = draft;
  const lines = readLines(session);
  const subtotal = linesTotal(lines);
  const isDelivery = orderType === 'delivery' || (orderType === null && address !== null);
  // An order that was placed keeps its delivery fee, even if the restaurant has changed it since.
  const fee = orderId === null ? restaurantFee : (draft.deliveryFee ?? 0);
  const deliveryFee = isDelivery && lines.length > 0 ? fee : null;
  const total = sumMoney([subtotal, deliveryFee ?? 0]);
  return { lines, orderId, orderType, address, paymentMethod, changeFor, subtotal, deliveryFee, total };
}

/** The message that asks the customer to confirm the order. Its prices include the extras and add up to the total. */
export function summarize({ lines, orderType, deliveryFee, total, address }: ChatOrder): string {
  return [
    '🛒 *Resumo do Pedido*',
    '',
    ...lines.flatMap((line) => [
      `• ${line.quantity}x ${line.productName} — ${formatCurrency(lineTotal(line))}`,
      ...line.extras.map(({ name, quantity }) => `  + ${quantity}x ${name}`),
      ...(line.notes ? [`  📝 ${line.notes}`] : []),
    ]),
    ...(deliveryFee ? ['', `🛵 *Taxa de Entrega: ${formatCurrency(deliveryFee)}*`] : []),
    '',
    `💰 *Total: ${formatCurrency(total)}*`,
    ...(address && orderType !== 'pickup' ? [`📍 *Entrega em:* ${describePlace(address)}`] : []),
    '',
    'Confirma o pedido? ✅',
  ].join('\n');
}

function describePlace(address: NonNullable<ChatOrder['address']>): string {
  const { neighborhood, city } = address;
  const street = [streetLine(address), neighborhood].filter(Boolean).join(', ');
  return city ? `${street} / ${city}` : street;
}

export function finalizeRequest(
  order: ChatOrder,
  { id, customerId }: Pick<ConversationEntry, 'id' | 'customerId'>,
  { discount, serviceFee, ...payment }: CloseBillResult,
): FinalizeSaleRequest {
  const { lines, subtotal, address } = order;
  const deliveryFee = order.deliveryFee ?? 0;
  return {
    order: {
      ...payment,
      source: 'whatsapp',
      orderType: order.orderType ?? 'delivery',
      subtotal,
      discount,
      serviceFee,
      deliveryFee,
      total: amountDue(subtotal, { deliveryFee, serviceFee, discount }),
      customerId,
      conversationId: id,
      addressSnapshot: address && JSON.stringify(address),
    },
    items: lines,
    silent: false,
  };
}
