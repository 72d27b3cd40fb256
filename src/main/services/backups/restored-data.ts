/*
 * Brings a restored backup back in step with what happened outside it: chats left unfinished, and
 * menu differences that the platforms have to be sent. The backup_is_new setting triggers the
 * work, and undone_menu holds the menu from before the restore. Both steps run in one transaction
 * that deletes the two settings last, so an error leaves them in place and the next call starts
 * over.
 */
import { isDeepStrictEqual } from 'node:util';

import { db, transaction } from '@main/db';
import { deleteSettings, readSetting } from '@main/db/settings';
import { aiSessions, categories, conversations, products } from '@shared/db/schema';
import type { Settings } from '@shared/settings';
import { CHANGED, MENU_MATCH } from '@shared/types/values';
import { eq, ne } from 'drizzle-orm';

import { resetSession } from '../ai/session';
import { isOnTheMenu } from '../menu/on-the-menu';
import { changesSince, enqueueAt, enqueueImported, enqueueMenu, enqueueMenuFor, enqueueSync } from '../sync/sync-queue';
import { findChat } from '../whatsapp/chats';
import { handOver, markAnswered, unansweredChats } from '../whatsapp/who-answers';

export function prepareRestoredData(): void {
  if (!readSetting('backup_is_new')) return;
  transaction(() => {
    handOverUnfinishedChats();
    queueMenuDifferences(readSetting('undone_menu'));
    deleteSettings(['backup_is_new', 'undone_menu']);
  });
}

function queueMenuDifferences(menuBeforeRestore: Settings['undone_menu']): void {
  if (!menuBeforeRestore) return enqueueImported(undefined, MENU_MATCH.isOurMenuOlder);
  const dishes = db.select({ id: products.id }).from(products).where(isOnTheMenu).all();
  const withOtherOptions = new Set(menuBeforeRestore.withOtherOptions);
  // The loop below sees only dishes that are on the menu now. A dish that has left the menu since
  // shows up only in this count.
  let isSame = dishes.length === menuBeforeRestore.dishes.length;
  const changesAt = changesSince(menuBeforeRestore.dishes);
  for (const platform of ['ifood', 'ninefood'] as const) {
    const changes = changesAt(platform);
    for (const { id } of dishes) {
      const options = withOtherOptions.has(id) ? CHANGED.options | CHANGED.switched : 0;
      // A dish without an entry counts as changed in everything, whereas an entry of 0 stays 0,
      // because ?? replaces only a missing value.
      const changed = (changes.get(id) ?? CHANGED.all) | options;
      if (changed !== 0) enqueueAt(platform, id, 'product', changed);
      isSame &&= changed === 0;
    }
  }

  const { id, name, active, sortOrder } = categories;
  const menu = db.select({ id, name, active, sortOrder }).from(categories).all();
  for (const category of menu) {
    const before = menuBeforeRestore.categories.find((known) => known.id === category.id);
    const isSwitched = category.active !== before?.active;
    const isRenamed = category.name !== before?.name;
    const news = (isSwitched ? CHANGED.status : 0) | (isRenamed ? CHANGED.rest : 0);
    if (news !== 0) enqueueSync('category', category.id, 'upsert', 'soon', news);
  }

  // The loop skips categories that exist only in the earlier menu, so the whole lists are compared
  // here, sort order included.
  isSame &&= isDeepStrictEqual(menu, menuBeforeRestore.categories);
  if (isSame) enqueueMenuFor('digital_menu');
  else enqueueMenu();
}

function handOverUnfinishedChats(): void {
  const ordering = db.select({ id: aiSessions.conversationId }).from(aiSessions).where(ne(aiSessions.cart, '[]'));
  for (const { id } of unansweredChats().union(ordering).all()) {
    const chat = findChat(id)!;
    if (chat.status === 'bot') {
      handOver(chat, 'restored');
      // A chat with 0 unread messages gets 1, and one with 3 keeps 3.
      db.update(conversations)
        .set({ unreadCount: chat.unreadCount || 1 })
        .where(eq(conversations.id, id))
        .run();
    }
    markAnswered(id);
    resetSession(id);
  }
}
