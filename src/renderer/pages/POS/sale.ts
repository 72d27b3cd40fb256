import type { CloseBillResult } from '@renderer/components/Orders/PaymentModal';
import type { CartLine } from '@renderer/components/Sale/cart';
import type { ProductSummary } from '@shared/channels/menu';
import type { FinalizeSaleRequest } from '@shared/channels/pos';
import type { Customer } from '@shared/types/records';
import { deliveryAddress, parseAddresses } from '@shared/utils/addresses';
import { amountDue, linesTotal } from '@shared/utils/order-totals';

export interface Sale {
  orderType: 'pickup' | 'delivery' | 'table';
  tableNumber: number | null;
  lines: CartLine[];
  discount: number;
  pickupName: string;
  customer: Customer | null;
}

/**
 * Starts an empty sale. With "mode=table&table=7" in the URL it is an order for table 7, with "type=delivery" a
 * delivery, and otherwise a pickup.
 */
export function startSale(query: URLSearchParams): Sale {
  const tableNumber = Math.trunc(Number(query.get('table'))) || null;
  const isTable = query.get('mode') === 'table' && tableNumber !== null;
  const orderType = isTable ? 'table' : query.get('type') === 'delivery' ? 'delivery' : 'pickup';
  return { orderType, tableNumber, lines: [], discount: 0, pickupName: '', customer: null };
}

/** Replaces the cart's prices with the current ones from our menu, because the back end charges those. */
export function atMenuPrices(sale: Sale, products: Pick<ProductSummary, 'id' | 'price'>[]): Sale {
  const prices = new Map(products.map(({ id, price }) => [id, price]));
  const lines = sale.lines.map((line) => ({ ...line, unitPrice: prices.get(line.productId ?? 0) ?? line.unitPrice }));
  return { ...sale, lines };
}

export function totalsOf({ orderType, lines, discount }: Sale, restaurantFee: number) {
  const subtotal = linesTotal(lines);
  const deliveryFee = orderType === 'delivery' ? restaurantFee : 0;
  return { subtotal, deliveryFee, total: amountDue(subtotal, { deliveryFee, discount, serviceFee: 0 }) };
}

/** The request that records a sale. `payment` is missing for tables, because their guests pay later. */
export function finalizeRequest(sale: Sale, restaurantFee: number, payment?: CloseBillResult): FinalizeSaleRequest {
  const { orderType, tableNumber, lines, customer, pickupName } = sale;
  const { subtotal, deliveryFee } = totalsOf(sale, restaurantFee);
  const { discount = 0, serviceFee = 0 } = payment ?? {};
  return {
    order: {
      orderType,
      tableNumber: orderType === 'table' ? tableNumber : null,
      paymentMethod: payment?.paymentMethod ?? null,
      paymentStatus: payment?.paymentStatus ?? 'pending',
      changeFor: payment?.changeFor ?? null,
      subtotal,
      discount,
      deliveryFee,
      serviceFee,
      total: amountDue(subtotal, { deliveryFee, serviceFee, discount }),
      customerId: customer?.id ?? null,
      externalCustomerName: orderType === 'pickup' ? pickupName : (customer?.name ?? null),
      addressSnapshot: orderType === 'delivery' && customer ? addressSnapshot(customer) : null,
    },
    items: lines,
    silent: false,
  };
}

/** The delivery address as it is now, so that a later move of the customer doesn't change the order. */
export function addressSnapshot({ addresses }: Customer): string | null {
  const address = deliveryAddress(parseAddresses(addresses));
  if (address) return JSON.stringify(address);
  // An older version of ZarnFood stored addresses as plain text.
  return addresses && !/^\s*\[/.test(addresses) ? addresses : null;
}
