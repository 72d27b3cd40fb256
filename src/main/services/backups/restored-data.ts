import { db, transaction } from '@main/db';
import { deleteSettings, readSetting } from '@main/db/settings';
import { aiSessions, categories, conversations, products } from '@shared/db/schema';
import type { Settings } from '@shared/settings';
import { eq, ne } from 'drizzle-orm';

import { clearSession } from '../ai/session';
import { isOnTheMenu } from '../menu/on-the-menu';
import { changesSince, enqueueAtIfood, enqueueImported, enqueueMenu, enqueueSync } from '../sync/sync-queue';
import { findChat, handOver, markAnswered, unansweredChats } from '../whatsapp/chats';

/**
 * What follows from a restore by the rules of the house. To be called before anything speaks to the outside: it is done
 * once, also where a start is cut short.
 */
export function settleRestoredData(): void {
  if (!readSetting('backup_is_new')) return;
  transaction(() => {
    leaveChatsToPeople();
    tellOfMenu(readSetting('undone_dishes'));
    deleteSettings(['backup_is_new', 'undone_dishes']);
  });
}

/**
 * Every place that sells the menu still has the one of the time that was `undone`, and hears what that changes. Where
 * nobody knows which it was, marketplaces keep theirs.
 */
function tellOfMenu(undone: Settings['undone_dishes']): void {
  if (!undone) return enqueueImported();
  const menu = db.select({ id: categories.id }).from(categories).all();
  enqueueSync(
    'category',
    menu.map(({ id }) => id),
    'upsert',
    'now',
  );
  enqueueMenu();
  const changes = changesSince(undone);
  for (const { id } of db.select({ id: products.id }).from(products).where(isOnTheMenu).all()) {
    if (changes.get(id) !== 0) enqueueAtIfood(id, 'product', changes.get(id));
  }
}

/** Customers may have been answered, and what is in their carts been sold: whoever goes on with them asks first. */
function leaveChatsToPeople(): void {
  const ordering = db.select({ id: aiSessions.conversationId }).from(aiSessions).where(ne(aiSessions.cart, '[]'));
  for (const { id } of unansweredChats().union(ordering).all()) {
    const chat = findChat(id)!;
    if (chat.status === 'bot') {
      handOver(chat, 'restored');
      db.update(conversations)
        .set({ unreadCount: chat.unreadCount || 1 })
        .where(eq(conversations.id, id))
        .run();
    }
    markAnswered(id);
    clearSession(id);
  }
}
