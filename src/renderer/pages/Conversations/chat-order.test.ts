/*
 * Checks how a chat's order is priced, summarized for the customer and turned into a sale. The
 * tests share one cart and vary only the order data, which `orderOf` passes through `readOrder`,
 * so each expected amount starts from the same subtotal of 120.
 */
import type { OrderDraft } from '@shared/channels/ai';
import { formatMoney } from '@shared/utils/money';
import { expect, test } from 'vitest';

import { finalizeRequest, readOrder, summarize } from './chat-order';

const FEE = 6.5;
const address = {
  street: 'Rua das Flores',
  number: '12',
  complement: 'Apto 2',
  neighborhood: 'Centro',
  city: 'Goiânia',
};
/**
 * The extras count for each unit: 2 × (47.5 + 9) = 113, and with the drink for 7 the subtotal is
 * 120.
 */
const cart = [
  {
    productId: 1,
    productName: 'Calabresa',
    unitPrice: 47.5,
    quantity: 2,
    notes: 'sem cebola',
    extras: [{ name: 'Catupiry', price: 9, quantity: 1 }],
  },
  { productId: 4, productName: 'Guaraná', unitPrice: 7, quantity: 1 }, // the AI may leave out notes and extras
];
const orderOf = (orderData: Partial<OrderDraft>) => readOrder({ cart, state: { orderData } }, FEE);

// The second row has an address but no order type, which counts as a delivery. The third expects 0
// rather than null, because a placed order keeps its own fee and a free delivery is still a
// delivery.
test.each<[string, Partial<OrderDraft>, number | null]>([
  ['delivery or pickup isn’t chosen yet', {}, null],
  ['an address is chosen', { address }, FEE],
  ['it was placed with another fee', { orderId: 7, orderType: 'delivery', deliveryFee: 0 }, 0],
  ['it is a pickup and the customer’s address is known', { orderType: 'pickup', address }, null],
])('an order from a WhatsApp chat has a delivery fee only if it is a delivery: %s', (_when, draft, fee) => {
  expect(orderOf(draft)).toMatchObject({ subtotal: 120, deliveryFee: fee, total: 120 + (fee ?? 0) });
});

test('the order summary for the customer shows the delivery fee and the address only for delivery orders', () => {
  expect(summarize(orderOf({ orderType: 'delivery', address }))).toBe(`🛒 *Resumo do Pedido*

• 2x Calabresa — ${formatMoney(113)}
  + 1x Catupiry
  📝 sem cebola
• 1x Guaraná — ${formatMoney(7)}

🛵 *Taxa de Entrega: ${formatMoney(6.5)}*

💰 *Total: ${formatMoney(126.5)}*
📍 *Entrega em:* Rua das Flores, 12 — Apto 2, Centro / Goiânia

Confirma o pedido? ✅`);
  // Both the fee line and the address line contain this word, so one check covers the two.
  expect(summarize(orderOf({ orderType: 'pickup', address }))).not.toContain('Entrega');
});

test('if a discount is higher than the order’s price, the customer pays 0, not a negative amount', () => {
  const payment = {
    paymentMethod: 'pix',
    discount: 500,
    serviceFee: 0,
    changeFor: null,
    paymentStatus: 'paid',
  } as const;
  // 120 + 6.5 − 500 would be negative. The order type isn't set here either, so `finalizeRequest`
  // has to fill in the delivery.
  const { order } = finalizeRequest(orderOf({ address }), { id: 3, customerId: 8 }, payment);
  expect(order).toMatchObject({
    source: 'whatsapp',
    conversationId: 3,
    customerId: 8,
    orderType: 'delivery',
    total: 0,
  });
  expect(JSON.parse(order.addressSnapshot!)).toEqual(address);
});
