import { db } from '@main/db';
import { announce } from '@main/events';
import { loggerService } from '@main/services/logger.service';
import { outletOf } from '@main/services/outlets';
import { Refusal } from '@main/utils/errors';
import type { OrderDetails } from '@shared/channels/orders';
import { conversations, customers, messages, restaurants } from '@shared/db/schema';
import type { Order } from '@shared/types/records';
import type { OrderStatus } from '@shared/types/values';
import { desc, eq } from 'drizzle-orm';

import { wasDueLongAgo } from './created-at';

const STATUS_TEXTS: Partial<Record<OrderStatus, string>> = {
  confirmed: 'Olá! Seu pedido foi confirmado e já está em preparação. 🍳',
  preparing: 'Seu pedido está sendo preparado com muito carinho! ✨',
  ready: 'Ótimas notícias! Seu pedido está pronto! 📦',
  delivering: 'Seu pedido acabou de sair! O entregador já está a caminho. 🛵',
  delivered: 'Pedido entregue! Esperamos que goste. Bom apetite! 🍽️',
  cancelled: 'Infelizmente seu pedido foi cancelado. Se tiver dúvidas, pode nos chamar aqui.',
};

/** True if the customer gets a WhatsApp message when the order's status changes. */
export const getsStatusMessages = (order: Order): boolean =>
  (order.source === 'whatsapp' || order.source === 'cardapio') && order.customerId !== null && !wasDueLongAgo(order);

/** Rejects if the message can't be sent now, so that the outbox retries it. */
export async function sendStatusMessage(order: Order, status: OrderStatus): Promise<void> {
  const customer = db.select().from(customers).where(eq(customers.id, order.customerId!)).get();
  const conversationId = conversationOf(order);
  if (!customer?.phone || !conversationId) return;
  await send(order, customer.phone, conversationId, status);
}

/** Sends the customer the order's new status by WhatsApp. A failure is only logged, because the callers don't retry. */
export async function sendWhatsAppStatusNotification(order: OrderDetails, status: OrderStatus): Promise<void> {
  const { customer, conversationId } = order;
  if (!customer || !conversationId) return;
  try {
    await send(order, customer.phone, conversationId, status);
  } catch (error) {
    loggerService.error('OrderService', 'Erro ao enviar notificação de status WhatsApp', error);
  }
}

async function send(order: Order, phone: string, conversationId: number, status: OrderStatus): Promise<void> {
  const content = (status === 'delivered' && farewell()) || STATUS_TEXTS[status];
  if (!content) return;
  const sendText = outletOf('whatsapp')?.sendText;
  if (!sendText) throw new Refusal('O WhatsApp não está conectado.');
  // The last argument identifies the text, so that a retry doesn't send it twice. It contains the date, because a new
  // database reuses order ids.
  await sendText(phone, content, `${order.id} ${order.createdAt} ${status}`);
  const sentAt = new Date().toISOString();
  const message = db
    .insert(messages)
    .values({ conversationId, direction: 'out', content, sentBy: 'system', sentAt, type: 'text' })
    .returning()
    .get();
  db.update(conversations)
    .set({ lastMessageAt: sentAt, lastMessageId: message.id })
    .where(eq(conversations.id, conversationId))
    .run();
  announce('message:received', message);
}

/** An order from the web menu has no conversation, so the customer's latest one is used. */
export function conversationOf({ conversationId, customerId }: Order): number | undefined {
  if (conversationId || !customerId) return conversationId ?? undefined;
  return db
    .select({ id: conversations.id })
    .from(conversations)
    .where(eq(conversations.customerId, customerId))
    .orderBy(desc(conversations.id))
    .limit(1)
    .get()?.id;
}

const farewell = (): string | null | undefined =>
  db.select({ text: restaurants.farewellMessage }).from(restaurants).limit(1).get()?.text;
