import { db, transaction } from '@main/db';
import { deleteSettings, readSetting } from '@main/db/settings';
import { aiSessions, categories, conversations } from '@shared/db/schema';
import { eq, ne } from 'drizzle-orm';

import { clearSession } from '../ai/session';
import { enqueueSync } from '../sync/sync-queue';
import { findChat, handOver, markAnswered, unansweredChats } from '../whatsapp/chats';

/**
 * What follows from a restore by the rules of the house. To be called before anything speaks to the outside: it is done
 * once, also where a start is cut short.
 */
export function settleRestoredData(): void {
  if (!readSetting('backup_is_new')) return;
  transaction(() => {
    leaveChatsToPeople();
    // Every place that sells the menu still has the one of the time that was undone.
    const ids = db.select({ id: categories.id }).from(categories).all();
    enqueueSync(
      'category',
      ids.map(({ id }) => id),
      'upsert',
      'now',
    );
    enqueueSync('all', 0, 'upsert', 'later');
    deleteSettings(['backup_is_new']);
  });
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
