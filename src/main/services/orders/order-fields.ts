import { readMoney, readQuantity } from '@main/utils/amounts';
import { Refusal } from '@main/utils/errors';
import type { NewOrderLine, OrderFields } from '@shared/channels/orders';
import { ORDER_SOURCES, ORDER_STATUSES, ORDER_TYPES, PAYMENT_STATUSES } from '@shared/types/values';
import { roundToCents } from '@shared/utils/money';

const CHOICES = {
  source: ORDER_SOURCES,
  status: ORDER_STATUSES,
  orderType: ORDER_TYPES,
  paymentStatus: PAYMENT_STATUSES,
} as const;

const AMOUNTS = {
  subtotal: 'Subtotal',
  discount: 'Desconto',
  deliveryFee: 'Taxa de entrega',
  serviceFee: 'Taxa de serviço',
  additionalFees: 'Taxas adicionais',
  benefits: 'Benefícios',
} as const;

/**
 * What a caller says of an order, checked once: it may come from a browser, where a status is any text and a sum that
 * failed arrives as null.
 */
export function readOrderFields<Fields extends OrderFields>(fields: Fields): Fields {
  const read: OrderFields = { ...fields };
  // The number is never the caller's choice.
  delete (read as { id?: number }).id;
  for (const [name, values] of Object.entries(CHOICES)) {
    const value = read[name as keyof typeof CHOICES];
    if (value !== undefined && !(values as readonly unknown[]).includes(value)) {
      throw new Refusal(`Pedido inválido: ${name} "${value}"`);
    }
  }
  for (const [name, label] of Object.entries(AMOUNTS)) {
    const amount = name as keyof typeof AMOUNTS;
    if (read[amount] !== undefined) read[amount] = readMoney(read[amount], label);
  }
  if (read.total !== undefined) read.total = readTotal(read.total);
  return read as Fields;
}

/** A discount above the sum makes the order free, not a debt to the customer. */
function readTotal(total: unknown): number {
  if (!Number.isFinite(total)) throw new Refusal('Total: valor inválido');
  return Math.max(0, roundToCents(total as number));
}

export function readLines(lines: NewOrderLine[]): NewOrderLine[] {
  return lines.map(({ productId, productName, unitPrice, quantity, notes, extras = [] }) => ({
    productId: productId ?? null,
    productName,
    unitPrice: readMoney(unitPrice, productName),
    quantity: readQuantity(quantity, productName),
    notes,
    extras: extras.map((extra) => ({
      name: extra.name,
      price: readMoney(extra.price ?? 0, extra.name),
      quantity: readQuantity(extra.quantity ?? 1, extra.name),
    })),
  }));
}
