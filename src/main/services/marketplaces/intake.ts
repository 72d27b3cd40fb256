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

/** An order as a marketplace took it, already read: nothing here depends on which one it was. */
export interface IncomingOrder {
  source: OutletName;
  externalId: string;
  /** What its customer and its courier call it. */
  displayId: string | null;
  customer: { name: string | null; phone: string | null; nameless: string };
  fields: OrderColumns;
  lines: IncomingLine[];
}

export interface IncomingLine {
  item: SoldItem;
  unitPrice: number;
  quantity: number;
  /** As the marketplace charged it, with its options. */
  subtotal: number;
  notes: string | null;
  extras: NewOrderExtra[];
}

export interface Intake {
  /** `known`: it was here already, whoever brought it. */
  outcome: 'stored' | 'known';
  order: Order;
}

/**
 * One order here for each order there: all of it is kept, or nothing. The register may be closed. Nobody is called for an
 * order that is `over` already.
 */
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

/** Somebody who is known keeps their name here. */
function customerIdOf({ customer: { name, phone, nameless } }: IncomingOrder): number | null {
  if (!phone?.trim() || isSwitchboard(phone)) return null;
  const known = customerService.findByPhone(phone);
  if (known) return customerService.nameIfUnnamed(known, name === nameless ? null : name).id;
  return customerService.register({ phone, name: name || nameless }).id;
}

/** A marketplace may give its own toll-free number, the same for all its customers: it would make one person of them. */
const isSwitchboard = (phone: string): boolean => /^0?800/.test(phoneDigits(phone));
