import { db } from '@main/db';
import { announce } from '@main/events';
import { loggerService } from '@main/services/logger.service';
import { zarnZapService } from '@main/services/zarnzap.service';
import type { OrderDetails } from '@shared/channels/orders';
import { conversations, messages, restaurants } from '@shared/db/schema';
import type { OrderStatus } from '@shared/types/values';
import { desc, eq } from 'drizzle-orm';

const STATUS_TEXTS: Partial<Record<OrderStatus, string>> = {
  confirmed: 'Olá! Seu pedido foi confirmado e já está em preparação. 🍳',
  preparing: 'Seu pedido está sendo preparado com muito carinho! ✨',
  ready: 'Ótimas notícias! Seu pedido está pronto! 📦',
  delivering: 'Seu pedido acabou de sair! O entregador já está a caminho. 🛵',
  delivered: 'Pedido entregue! Esperamos que goste. Bom apetite! 🍽️',
  cancelled: 'Infelizmente seu pedido foi cancelado. Se tiver dúvidas, pode nos chamar aqui.',
};

/** Customers who ordered by chat or on the web menu follow their order in their conversation. */
export async function tellCustomer(order: OrderDetails, status: OrderStatus): Promise<void> {
  if (order.source !== 'whatsapp' && order.source !== 'cardapio') return;
  const conversationId = order.conversationId ?? lastConversationOf(order.customerId);
  if (!order.customer?.phone || !conversationId) return;

  if (status === 'delivered') {
    db.update(conversations).set({ status: 'resolved' }).where(eq(conversations.id, conversationId)).run();
  }
  await sendWhatsAppStatusNotification({ ...order, conversationId }, status);
}

/** Never fails: the order moved on, whether or not its customer heard of it. */
export async function sendWhatsAppStatusNotification(order: OrderDetails, status: OrderStatus): Promise<void> {
  const { customer, conversationId } = order;
  const content = (status === 'delivered' && farewell()) || STATUS_TEXTS[status];
  if (!content || !customer || !conversationId) return;
  try {
    await zarnZapService.sendMessage(customer.phone, content);
    const sentAt = new Date().toISOString();
    const message = db
      .insert(messages)
      .values({ conversationId, direction: 'out', content, sentBy: 'system', sentAt, type: 'text' })
      .returning()
      .get();
    announce('message:received', message);
  } catch (error) {
    loggerService.error('OrderService', 'Erro ao enviar notificação de status WhatsApp', error);
  }
}

function lastConversationOf(customerId: number | null): number | undefined {
  if (!customerId) return undefined;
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
