import { isDeepStrictEqual } from 'node:util';

import { afterCommit, db, transaction } from '@main/db';
import { isAmong } from '@main/db/conditions';
import { readSetting, writeSetting } from '@main/db/settings';
import { announce } from '@main/events';
import { passedSince } from '@main/utils/clock';
import { textFor } from '@main/utils/errors';
import type { CreateOrderRequest, NewOrderLine } from '@shared/channels/orders';
import { categories, orders, products } from '@shared/db/schema';
import { isRecord } from '@shared/utils/json';
import { phoneDigits } from '@shared/utils/search';
import { and, eq } from 'drizzle-orm';

import { soldOutOf } from '../ai/menu-lines';
import { customerService } from '../customer.service';
import { loggerService } from '../logger.service';
import { isOffered } from '../marketplaces/catalogue/offer';
import { notificationsService } from '../notification.service';
import { orderService } from '../order.service';
import { addToOutbox } from '../orders/outbox';
import { restaurantService } from '../restaurant.service';
import { acknowledgeOrders, type WebId, webId } from './api';
import { type ReadOrder, readWebOrder } from './order-reader';

/** An order that may be older than an hour must be confirmed by staff: the customer may have eaten elsewhere. */
const FRESH_FOR_MS = 60 * 60_000;

/** Stores new web orders and acknowledges those that could be stored. The server sends the others again. */
export async function processPendingOrders(pending: unknown[]): Promise<void> {
  const stored: WebId[] = [];
  const madeAfterById = readSetting('digital_menu_waiting_orders');
  const stillWaiting: typeof madeAfterById = {};
  const lastAnswer = readSetting('digital_menu_answered_at') ?? Date.now();
  for (const record of pending) {
    const { id, name } = isRecord(record) ? record : {};
    const madeAfter = madeAfterById[String(id)];
    try {
      storeWebOrder(record, madeAfter ?? lastAnswer);
      stored.push(webId.parse(id));
    } catch (error) {
      stillWaiting[String(id)] = madeAfter ?? lastAnswer;
      if (madeAfter) continue; // this order already failed in an earlier run, and staff were notified then
      loggerService.error('DigitalMenuSync', `Falha ao processar pedido #${String(id)}:`, error);
      notificationsService.notifyWaitingWebOrder(String(name || 'Cliente'), textFor(error));
    }
  }
  writeSetting('digital_menu_answered_at', Date.now());
  if (!isDeepStrictEqual(madeAfterById, stillWaiting)) writeSetting('digital_menu_waiting_orders', stillWaiting);
  if (stored.length === 0) return;
  try {
    await acknowledgeOrders(stored);
  } catch (error) {
    loggerService.warn('DigitalMenuSync', `Pedidos recebidos não puderam ser confirmados: ${stored.join(', ')}`, error);
  }
}

function storeWebOrder(record: unknown, madeAfter: number): void {
  const { request, customer } = readWebOrder(record);
  const doubt = doubtOf(request, madeAfter);
  transaction(() => {
    const { externalId } = request.order;
    if (findOrder(externalId!)) return;
    const customerId = customer && customerIdOf(customer);
    const { orderId } = orderService.createOrder({
      ...request,
      order: { ...request.order, customerId },
      needsDecision: Boolean(doubt),
    });
    if (doubt) tellOfDoubt(orderId, doubt);
    const order = orderService.getOrder(orderId)!;
    // The web menu shows a new order as "received". If ZarnFood has already confirmed it, the web menu must show that.
    if (order.status !== 'new') addToOutbox(order, ['status']);
    if (order.orderType === 'table') {
      afterCommit(() => announce('tables:updated', { tableNumber: order.tableNumber ?? undefined }));
    }
    loggerService.info(
      'DigitalMenuSync',
      `Pedido #${externalId} gravado localmente com sucesso! ID local: #${orderId}`,
    );
  });
}

/**
 * Returns why staff must check this order, or undefined. `madeAfter` is the earliest time when the customer can have
 * ordered.
 */
function doubtOf({ order, items }: CreateOrderRequest, madeAfter: number): string | undefined {
  const doubts: string[] = [];
  if (passedSince(madeAfter) > FRESH_FOR_MS) {
    const time = new Date(madeAfter).toLocaleString('pt-BR', { dateStyle: 'short', timeStyle: 'short' });
    doubts.push(`Feito depois de ${time} e só recebido agora.`);
  }
  // Customers can order deliveries on the web menu even while they are switched off in ZarnFood, so staff must be
  // warned.
  if (order.orderType === 'delivery' && restaurantService.get()?.deliveryEnabled === false) {
    doubts.push('É para entrega, mas as entregas estão desativadas nas configurações.');
  }
  // A customer who opened the web menu before a dish was switched off can still order the dish.
  const unavailable = findUnavailable(items);
  if (unavailable.length > 0) doubts.push(`Itens indisponíveis no cardápio: ${unavailable.join(', ')}.`);
  return doubts.join(' ') || undefined;
}

/** Returns the names of the ordered dishes and options that are no longer on sale. */
function findUnavailable(lines: NewOrderLine[]): string[] {
  const ordered = lines.flatMap(({ productId }) => productId ?? []);
  const dishes = db
    .select({ dish: products, isCategoryActive: categories.active })
    .from(products)
    .innerJoin(categories, eq(categories.id, products.categoryId))
    .where(isAmong(products.id, ordered))
    .all();
  const onSale = new Set(
    dishes.flatMap(({ dish, isCategoryActive }) => (isOffered(dish) && isCategoryActive ? dish.id : [])),
  );
  return lines.flatMap((line) => {
    if (!line.productId) return []; // not on ZarnFood's menu
    return onSale.has(line.productId) ? soldOutOf(line) : line.productName;
  });
}

function tellOfDoubt(id: number, doubt: string): void {
  // The order's note leaves out the advice, because it is printed for the kitchen after staff have confirmed the order.
  orderService.addNote(id, doubt);
  notificationsService.notifyOrderToCheck(
    id,
    `Confira o pedido #${id} do cardápio digital`,
    `${doubt} Fale com o cliente antes de confirmar.`,
  );
}

const findOrder = (externalId: string) =>
  db
    .select({ id: orders.id })
    .from(orders)
    .where(and(eq(orders.externalId, externalId), eq(orders.source, 'cardapio')))
    .get();

function customerIdOf({ name, phone, address, neighborhood }: NonNullable<ReadOrder['customer']>): number {
  const known = customerService.findByPhone(phone);
  if (known) return customerService.nameIfUnnamed(known, name).id;
  const home = { id: '1', street: address, number: '', neighborhood, default: true };
  return customerService.register({
    name,
    phone: withCountry(phone),
    tags: JSON.stringify(['web-cardapio']),
    addresses: JSON.stringify(address ? [home] : []),
  }).id;
}

function withCountry(phone: string): string {
  const digits = phoneDigits(phone);
  const lacksCountry = digits.length === 10 || digits.length === 11;
  return lacksCountry ? `55${digits}` : digits;
}
