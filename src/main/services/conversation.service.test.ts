/*
 * Exercises the listing, searching, unread count and clearing of chats against a fresh SQLite
 * database, plus one request through the IPC dispatcher. `addChat` inserts rows directly, so that
 * a test can choose statuses, timestamps and unread counts; most checks then go through
 * `conversationService`. The clearing tests depend on message dates: those from 2020 are old, and
 * the current time makes a chat recent.
 */
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { userDataFolder } from '@main/config/paths';
import { db, sqlite } from '@main/db';
import { registerConversationsHandlers } from '@main/ipc/conversations.handlers';
import { ipcDispatcher } from '@main/ipc/dispatcher';
import { conversations, customers, messages, orders } from '@shared/db/schema';
import type { ConversationStatus } from '@shared/types/values';
import { freshDatabase } from '@tests/support/database';
import { eq } from 'drizzle-orm';
import { beforeEach, expect, test, vi } from 'vitest';

import { conversationService } from './conversation.service';
import { restaurantService } from './restaurant.service';

/**
 * Restarts before each test, so phone numbers are predictable: the first chat gets 5511980000001,
 * the second 5511980000002.
 */
let lastPhone: number;
beforeEach(async () => {
  lastPhone = 11_980_000_000;
  await freshDatabase();
});

/**
 * Adds a customer with one chat and returns the chat's id. With `sentAt`, the chat also gets one
 * incoming message; otherwise it has none.
 */
function addChat(name: string, status: ConversationStatus, sentAt?: string, unreadCount = 0): number {
  const customerId = db
    .insert(customers)
    .values({ name, phone: `55${++lastPhone}` })
    .returning()
    .get().id;
  const { id } = db.insert(conversations).values({ customerId, status, unreadCount }).returning().get();
  if (!sentAt) return id;
  const message = { conversationId: id, direction: 'in', content: 'Oi', sentAt } as const;
  const { id: lastMessageId } = db.insert(messages).values(message).returning().get();
  // The message needs the chat's id and the chat needs the message's, so this link can be set only
  // once both rows exist.
  db.update(conversations).set({ lastMessageId }).where(eq(conversations.id, id)).run();
  return id;
}

const names = (query?: Parameters<typeof conversationService.list>[0]) =>
  conversationService.list(query).map(({ customerName }) => customerName);

test('the chat with the latest activity is listed first, even if the clock was set back', () => {
  addChat('Marina', 'resolved', '2026-01-10T20:00:00.000Z');
  addChat('', 'bot', '2026-01-10T23:00:00.000Z');
  addChat('Rui', 'transferred', '2026-01-10T21:00:00.000Z'); // arrived last, but the clock had been set back
  conversationService.start({ phone: '11 98000-9999', name: 'Ana' }); // a chat without any message
  // Sorting by `sentAt` would put the 23:00 chat before Rui's 21:00 one.
  expect(names()).toEqual(['Ana', 'Rui', '', 'Marina']);
});

test('the chat that staff have open is listed even if newer chats fill the list', () => {
  const marina = addChat('Marina', 'resolved', '2026-01-10T20:00:00.000Z');
  addChat('Rui', 'transferred', '2026-01-10T21:00:00.000Z');
  expect(names({ limit: 1 })).toEqual(['Rui']);
  // The open chat comes on top of the limit, so a limit of 1 gives two rows here.
  expect(names({ limit: 1, openId: marina })).toEqual(['Rui', 'Marina']);
});

test('the filter "human" lists only the chats that staff answer', () => {
  for (const status of ['bot', 'active', 'transferred', 'resolved'] as const) addChat(status, status);
  expect(names({ filter: 'human' })).toEqual(['transferred', 'active']);
});

test('the list of chats contains all 150 chats if the request sets no limit', () => {
  for (let count = 0; count < 150; count++) addChat('', 'resolved');
  expect(names()).toHaveLength(150);
});

test('a search finds chats by name or phone number, even if newer chats fill the list', () => {
  addChat('Marina', 'resolved', '2026-01-10T20:00:00.000Z');
  addChat('', 'bot', '2026-01-10T23:00:00.000Z');
  // The search must run before the limit is applied. Otherwise the newer chat would take the only
  // place and Marina would be missed.
  expect(names({ limit: 1, search: 'marína' })).toEqual(['Marina']);
  // This is the number of the first chat added, without the country code 55 and with punctuation.
  expect(names({ search: '(11) 98000-0001' })).toEqual(['Marina']);
  expect(names({ search: 'cliente' })).toEqual(['']);
});

test('sending a message to a chat that doesn’t exist fails', async () => {
  registerConversationsHandlers();
  const message = { conversationId: 9, content: 'Oi' };
  await expect(ipcDispatcher.dispatch('conversations:sendMessage', message)).rejects.toThrow('Conversation not found');
});

test('the count of unread messages includes the AI attendant’s chats only while the attendant is switched off', () => {
  for (const [index, status] of (['bot', 'active', 'transferred', 'resolved'] as const).entries()) {
    // Each status gets its own decimal digit: 1, 10, 100 and 1000. The total therefore shows which
    // chats were counted: 110 is active plus transferred, 111 adds the bot's, and the resolved
    // chat's 1000 is in neither.
    addChat(status, status, '2026-01-10T20:00:00.000Z', 10 ** index);
  }
  restaurantService.update({ aiEnabled: true });
  expect(conversationService.countUnread()).toBe(110);
  restaurantService.update({ aiEnabled: false }); // so staff must answer the chat in status "bot", too
  expect(conversationService.countUnread()).toBe(111);
});

test('deleting old chats keeps recent chats and all orders', async () => {
  const old = addChat('Marina', 'resolved', '2020-01-10T20:00:00.000Z');
  const recent = addChat('Rui', 'active', new Date().toISOString());
  db.insert(orders).values({ source: 'whatsapp', conversationId: old }).run();
  expect(await conversationService.clear({ period: '7days' })).toEqual({ deletedCount: 1 });
  expect(conversationService.list().map(({ id }) => id)).toEqual([recent]);
  // The order outlives its chat and only loses the reference to it.
  expect(db.select().from(orders).get()).toMatchObject({ conversationId: null });
  expect(await conversationService.clear({ period: 'all' })).toEqual({ deletedCount: 1 });
  expect(conversationService.list()).toEqual([]);
});

test('deleting old chats also deletes their files, except those that a recent chat shows', async () => {
  const old = addChat('Marina', 'resolved', '2020-01-10T20:00:00.000Z');
  const recent = addChat('Rui', 'active', new Date().toISOString());
  const [voiceNote, photo] = ['media/old-voice-note.ogg', 'media/shared-photo.jpg'];
  mkdirSync(join(userDataFolder, 'media'), { recursive: true });
  for (const path of [voiceNote, photo]) writeFileSync(join(userDataFolder, path), 'x');
  const show = (mediaPath: string, conversationId: number) =>
    db.update(messages).set({ mediaPath }).where(eq(messages.conversationId, conversationId)).run();
  // `show` changes every message of a chat, so it must run before the voice note's message is
  // added to the old chat. Afterwards it would replace that path, too.
  show(photo, old);
  show(photo, recent);
  const sentAt = '2020-01-10T20:01:00.000Z';
  db.insert(messages).values({ conversationId: old, direction: 'in', content: '', mediaPath: voiceNote, sentAt }).run();

  const isStored = (path: string) => existsSync(join(userDataFolder, path));
  await conversationService.clear({ period: '7days' });
  // The files may disappear only after `clear` has resolved, so the check is repeated until it
  // passes.
  await vi.waitFor(() => expect(isStored(voiceNote)).toBe(false));
  expect(isStored(photo)).toBe(true);
  await conversationService.clear({ period: 'all' });
  await vi.waitFor(() => expect(isStored(photo)).toBe(false));
});

test('other requests can run while thousands of old messages are being deleted', async () => {
  const old = addChat('Marina', 'resolved', '2020-01-10T20:00:00.000Z');
  // Adds 5000 messages to the one that `addChat` stored, which makes 5001. `deletedCount` counts
  // messages, not chats.
  sqlite.exec(`INSERT INTO messages (conversation_id, direction, content, sent_at)
    WITH RECURSIVE n(x) AS (SELECT 1 UNION ALL SELECT x + 1 FROM n LIMIT 5000) SELECT ${old}, 'in', 'Oi', '2020-01-10 20:00:00' FROM n`);
  // Not awaited, so that the loop below can watch the table while the deletion is still running.
  const clearing = conversationService.clear({ period: '7days' });
  let deletedCount: number | undefined;
  const seen = new Set<number>();
  void clearing.then((answer) => (deletedCount = answer.deletedCount));
  while (deletedCount === undefined) {
    // Gives up one turn of the event loop, as another waiting request would need.
    await new Promise(setImmediate);
    seen.add(db.select({ id: messages.id }).from(messages).all().length);
  }
  expect(deletedCount).toBe(5001);
  // Deleting everything in one go would show at most two row counts, 5001 and 0. More than three
  // different counts prove that the work is split, with other code running in between.
  expect(seen.size).toBeGreaterThan(3);
});
