import { afterCommit, db, transaction } from '@main/db';
import { announce } from '@main/events';
import { textFor } from '@main/utils/errors';
import { orders } from '@shared/db/schema';
import { isRecord } from '@shared/utils/json';
import { phoneDigits } from '@shared/utils/search';
import { and, eq } from 'drizzle-orm';

import { customerService } from '../customer.service';
import { loggerService } from '../logger.service';
import { notificationsService } from '../notification.service';
import { orderService } from '../order.service';
import { noteErrands } from '../orders/outbox';
import { acknowledgeOrders, type WebId, webId } from './api';
import { type ReadOrder, readWebOrder } from './order-reader';

/** They come with every answer until they can be taken in: people hear of each once. */
let refused = new Set<unknown>();

/** Takes in what customers have ordered on the web menu. What can't be taken in now comes again. */
export async function processPendingOrders(pending: unknown[]): Promise<void> {
  const stored: WebId[] = [];
  const refusedNow = new Set<unknown>();
  for (const record of pending) {
    const { id, name } = isRecord(record) ? record : {};
    try {
      takeIn(record);
      stored.push(webId.parse(id));
    } catch (error) {
      refusedNow.add(id);
      if (refused.has(id)) continue;
      loggerService.error('DigitalMenuSync', `Falha ao processar pedido #${String(id)}:`, error);
      notificationsService.notifyWaitingWebOrder(String(name || 'Cliente'), textFor(error));
    }
  }
  refused = refusedNow;
  if (stored.length === 0) return;
  try {
    await acknowledgeOrders(stored);
  } catch (error) {
    loggerService.warn('DigitalMenuSync', `Pedidos recebidos não puderam ser confirmados: ${stored.join(', ')}`, error);
  }
}

/** One order here for each order there, however often it comes. All of it is kept, or nothing. */
function takeIn(record: unknown): void {
  const { request, customer } = readWebOrder(record);
  transaction(() => {
    const { externalId } = request.order;
    if (findOrder(externalId!)) return;
    const customerId = customer && customerIdOf(customer);
    const { orderId } = orderService.createOrder({ ...request, order: { ...request.order, customerId } });
    const order = orderService.getOrder(orderId)!;
    // Its customer was told of an order that waits to be looked at.
    if (order.status !== 'new') noteErrands(order, ['status']);
    if (order.orderType === 'table') {
      afterCommit(() => announce('tables:updated', { tableNumber: order.tableNumber ?? undefined }));
    }
    loggerService.info(
      'DigitalMenuSync',
      `Pedido #${externalId} gravado localmente com sucesso! ID local: #${orderId}`,
    );
  });
}

const findOrder = (externalId: string) =>
  db
    .select({ id: orders.id })
    .from(orders)
    .where(and(eq(orders.externalId, externalId), eq(orders.source, 'cardapio')))
    .get();

/** Somebody who is known keeps their name and their addresses here. */
function customerIdOf({ name, phone, address, neighborhood }: NonNullable<ReadOrder['customer']>): number {
  const known = customerService.findByPhone(phone);
  if (known) return known.id;
  const home = { id: '1', street: address || 'Endereço não informado', number: '', neighborhood, default: true };
  return customerService.register({
    name,
    phone: withCountry(phone),
    tags: JSON.stringify(['web-cardapio']),
    addresses: JSON.stringify([home]),
  }).id;
}

/** As WhatsApp writes it. 55 is also an area's code: only the length tells. */
function withCountry(phone: string): string {
  const digits = phoneDigits(phone);
  return digits.length === 10 || digits.length === 11 ? `55${digits}` : digits;
}
