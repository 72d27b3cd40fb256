import { afterCommit, transaction } from '@main/db';
import type { NewOrderExtra } from '@shared/channels/orders';
import type { orders } from '@shared/db/schema';
import type { Order } from '@shared/types/records';
import { phoneDigits } from '@shared/utils/search';

import { customerService } from '../customer.service';
import { notificationsService } from '../notification.service';
import { getOrder } from '../orders/records';
import { insertOrder, statements } from '../orders/statements';
import type { OutletName } from '../outlets';
import { findByExternalId } from './orders';
import { findProductId, type SoldItem } from './products';

type OrderColumns = Omit<
  typeof orders.$inferInsert,
  'id' | 'source' | 'status' | 'externalId' | 'externalCustomerName' | 'externalCustomerPhone' | 'customerId'
>;

/** An order from any marketplace, already parsed into this common form. */
export interface IncomingOrder {
  source: OutletName;
  externalId: string;
  /** The short order number that the customer and the courier see. */
  displayId: string | null;
  /** `nameless`: the name for a customer who has none at the marketplace, such as "Cliente iFood". */
  customer: { name: string | null; phone: string | null; nameless: string };
  fields: OrderColumns;
  lines: IncomingLine[];
}

export interface IncomingLine {
  item: SoldItem;
  unitPrice: number;
  quantity: number;
  /** The price of all units with their options, as the marketplace charged it. */
  subtotal: number;
  notes: string | null;
  extras: NewOrderExtra[];
}

export interface Intake {
  /** `known`: the order was stored before, so nothing was changed. */
  outcome: 'stored' | 'known';
  order: Order;
}

/** Stores an order if it isn't stored yet. `over`: the order has already ended, so staff aren't notified. */
export function storeIncomingOrder(incoming: IncomingOrder, { over = false } = {}): Intake {
  return transaction(() => {
    const known = findByExternalId(incoming.externalId);
    if (known) return { outcome: 'known', order: known };

    const { source, externalId, displayId, customer, fields, lines } = incoming;
    const order = insertOrder({
      ...fields,
      source,
      externalId,
      externalCustomerName: customer.name,
      externalCustomerPhone: customer.phone,
      customerId: customerIdOf(incoming),
    });
    for (const line of lines) writeLine(order.id, line);
    if (!over) afterCommit(() => notificationsService.notifyNewOrder({ ...getOrder(order.id)!, displayId }));
    return { outcome: 'stored', order };
  });
}

function writeLine(orderId: number, { item, extras, ...line }: IncomingLine): void {
  const { insertLine, insertExtra } = statements();
  const { id } = insertLine.get({ ...line, orderId, productId: findProductId(item), productName: item.name });
  for (const extra of extras) insertExtra.run({ ...extra, orderItemId: id });
}

/** Finds the order's customer by phone, or registers a new one. A name that is already stored isn't overwritten. */
function customerIdOf({ customer: { name, phone, nameless } }: IncomingOrder): number | null {
  if (!phone?.trim() || isSwitchboard(phone)) return null;
  const known = customerService.findByPhone(phone);
  if (known) return customerService.nameIfUnnamed(known, name === nameless ? null : name).id;
  return customerService.register({ phone, name: name || nameless }).id;
}

/**
 * True for a toll-free number, which is the marketplace's own. Finding customers by it would give all orders the same
 * customer.
 */
const isSwitchboard = (phone: string): boolean => /^0?800/.test(phoneDigits(phone));
