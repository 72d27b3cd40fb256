import { afterCommit, db } from '@main/db';
import { announce } from '@main/events';
import { aiSessions, conversations, messages, orders } from '@shared/db/schema';
import type { Customer } from '@shared/types/records';
import { phoneDigits } from '@shared/utils/search';
import { and, eq } from 'drizzle-orm';

/** Who writes without a name. */
export const UNNAMED = 'Cliente WhatsApp';

export const isUnnamed = ({ name }: Customer): boolean => !name || name === UNNAMED;

/** The number behind an address of WhatsApp's; some hide it. */
const numberOf = (address: string | null): string | undefined =>
  /^(\d+)\S*@(s\.whatsapp\.net|c\.us)$/.exec(address ?? '')?.[1];

/**
 * A chat belongs to the number that it is held with. Once a customer has another one, whoever writes from the old one is
 * somebody else, who neither hears of the customer's orders nor learns where they live.
 */
export function leaveFormerNumbers({ id, phone }: Customer, holderOf: (phone: string) => Customer): void {
  const held = db.select().from(conversations).where(eq(conversations.customerId, id)).all();
  const left = held.flatMap((chat) => {
    const number = numberOf(chat.externalId);
    return number && phoneDigits(number) !== phoneDigits(phone) ? { ...chat, number } : [];
  });
  if (left.length === 0) return;
  // The customer's orders go on being told, at the new number.
  const own = db.insert(conversations).values({ customerId: id, status: 'resolved' }).returning().get();
  for (const chat of left) {
    const isWaiting = db
      .select({ id: messages.id })
      .from(messages)
      .where(and(eq(messages.conversationId, chat.id), eq(messages.awaitsAnswer, true)))
      .get();
    // The attendant would go by what was said before.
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
