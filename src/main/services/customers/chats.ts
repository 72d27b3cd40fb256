import { afterCommit, db } from '@main/db';
import { announce } from '@main/events';
import { aiSessions, conversations, messages, orders } from '@shared/db/schema';
import type { Customer } from '@shared/types/records';
import { phoneDigits } from '@shared/utils/search';
import { and, eq } from 'drizzle-orm';

/** The placeholder name that we store for a customer whose WhatsApp profile shows no name. */
export const UNNAMED = 'Cliente WhatsApp';

export const isUnnamed = ({ name }: Customer): boolean => !name || name === UNNAMED;

/** The phone number in a WhatsApp address. Undefined for an address that ends in "@lid", which hides the number. */
const numberOf = (address: string | null): string | undefined =>
  /^(\d+)\S*@(s\.whatsapp\.net|c\.us)$/.exec(address ?? '')?.[1];

/**
 * Moves the chats of a customer's former phone numbers to other customers, because those numbers may belong to other
 * people now.
 */
export function leaveFormerNumbers({ id, phone }: Customer, holderOf: (phone: string) => Customer): void {
  const held = db.select().from(conversations).where(eq(conversations.customerId, id)).all();
  const left = held.flatMap((chat) => {
    const number = numberOf(chat.externalId);
    return number && phoneDigits(number) !== phoneDigits(phone) ? { ...chat, number } : [];
  });
  if (left.length === 0) return;
  const own = db.insert(conversations).values({ customerId: id, status: 'resolved' }).returning().get();
  for (const chat of left) {
    const isWaiting = db
      .select({ id: messages.id })
      .from(messages)
      .where(and(eq(messages.conversationId, chat.id), eq(messages.awaitsAnswer, true)))
      .get();
    const status = chat.status !== 'bot' ? chat.status : isWaiting ? 'transferred' : 'resolved';
    db.update(conversations)
      .set({ customerId: holderOf(chat.number).id, status })
      .where(eq(conversations.id, chat.id))
      .run();
    db.update(aiSessions)
      .set({ cart: '[]', state: '{"greeted":true}' })
      .where(eq(aiSessions.conversationId, chat.id))
      .run();
    db.update(orders)
      .set({ conversationId: own.id })
      .where(and(eq(orders.conversationId, chat.id), eq(orders.customerId, id)))
      .run();
    afterCommit(() => announce('conversation:updated', { id: chat.id, status }));
  }
}
