import { afterCommit, db } from '@main/db';
import { isAmong } from '@main/db/conditions';
import { announce } from '@main/events';
import { Refusal } from '@main/utils/errors';
import {
  conversations,
  customers,
  orderDisputeEvents,
  orderDisputes,
  orderItems,
  orders,
  outbox,
} from '@shared/db/schema';
import { ACTIVE_STATUSES } from '@shared/utils/order-flow';
import { and, eq, inArray, or, sql } from 'drizzle-orm';

import { CUSTOMER_DATA_LOGS } from '../logging/log-files';
import { deleteChats, deleteFile } from '../whatsapp/history';

/** The part of an order's notes that isn't erased: the order's number at its marketplace, such as "[IFOOD #1234]". */
const marketplaceNumber = sql`CASE WHEN ${orders.notes} LIKE '[%]%' THEN substr(${orders.notes}, 1, instr(${orders.notes}, ']')) END`;

/**
 * Erases a customer's personal data, also from their orders, which stay for the bookkeeping. Call it in a transaction.
 */
export function eraseCustomer(id: number): void {
  const chats = db.select({ id: conversations.id }).from(conversations).where(eq(conversations.customerId, id)).all();
  const chatIds = chats.map((chat) => chat.id);
  const ordered = db
    .select({ id: orders.id, status: orders.status, externalId: orders.externalId })
    .from(orders)
    .where(or(eq(orders.customerId, id), isAmong(orders.conversationId, chatIds)))
    .all();
  if (ordered.some(({ status }) => ACTIVE_STATUSES.some((active) => active === status))) {
    throw new Refusal('Este cliente tem um pedido em andamento. Conclua-o antes de excluir os dados.');
  }
  eraseFromOrders(ordered);
  eraseChats(chatIds);
  db.delete(customers).where(eq(customers.id, id)).run();
  // These log files are deleted, too, because they hold whole chats with the AI attendant and whole orders from iFood.
  for (const log of CUSTOMER_DATA_LOGS) afterCommit(() => void deleteFile(log));
}

function eraseFromOrders(ordered: { id: number; externalId: string | null }[]): void {
  const ids = ordered.map((order) => order.id);
  db.update(orders)
    .set({
      customerId: null,
      conversationId: null,
      externalCustomerName: null,
      externalCustomerPhone: null,
      requestId: null,
      customerDocument: null,
      addressSnapshot: null,
      deliveryObservations: null,
      notes: marketplaceNumber,
    })
    .where(isAmong(orders.id, ids))
    .run();
  db.update(orderItems).set({ notes: null }).where(isAmong(orderItems.orderId, ids)).run();
  db.delete(outbox)
    .where(and(eq(outbox.kind, 'message'), isAmong(outbox.orderId, ids)))
    .run();

  const complaints = inArray(
    orderDisputes.orderId,
    ordered.flatMap(({ externalId }) => externalId ?? []),
  );
  const disputes = db.select({ id: orderDisputes.id }).from(orderDisputes).where(complaints);
  db.update(orderDisputeEvents).set({ message: null }).where(inArray(orderDisputeEvents.disputeId, disputes)).run();
  db.update(orderDisputes).set({ message: null }).where(complaints).run();
}

function eraseChats(ids: number[]): void {
  deleteChats(ids);
  for (const id of ids) afterCommit(() => announce('conversation:updated', { id, status: 'resolved' }));
}
