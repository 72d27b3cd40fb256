import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { setImmediate as letOthersIn } from 'node:timers/promises';

import { userDataFolder } from '@main/config/paths';
import { afterCommit, db, transaction } from '@main/db';
import { isAmong } from '@main/db/conditions';
import { aiSessions, aiUsageLogs, conversations, messages, orders } from '@shared/db/schema';
import { and, between, eq, inArray, lt, max, notExists, type SQL, sql } from 'drizzle-orm';

import { loggerService } from '../logger.service';

export async function deleteMessagesAndEmptyChats(before?: string): Promise<number> {
  let deletedCount = 0;
  await inSteps(messages, 1000, (step) => {
    const isOld = before && lt(sql`julianday(${messages.sentAt})`, sql`julianday(${before})`);
    deletedCount += deleteMessages(and(step, isOld || undefined));
  });
  await inSteps(conversations, 100, (step) => {
    const ofThis = db.select({ id: messages.id }).from(messages).where(eq(messages.conversationId, conversations.id));
    const found = db
      .select({ id: conversations.id })
      .from(conversations)
      .where(and(step, notExists(ofThis)));
    deleteChats(found.all().map(({ id }) => id));
  });
  return deletedCount;
}

/**
 * Calls `work` with a condition that selects the next few rows. The short transactions let other requests run in
 * between.
 */
async function inSteps(
  table: typeof messages | typeof conversations,
  rowsAtOnce: number,
  work: (step: SQL) => void,
): Promise<void> {
  const last =
    db
      .select({ id: max(table.id) })
      .from(table)
      .get()?.id ?? 0;
  for (let from = 0; from < last; from += rowsAtOnce) {
    transaction(() => work(between(table.id, from + 1, Math.min(from + rowsAtOnce, last))));
    await letOthersIn();
  }
}

/** Deletes chats with their messages. Orders and the AI's usage figures stay. Call it inside a transaction. */
export function deleteChats(ids: number[]): void {
  const sessions = db.select({ id: aiSessions.id }).from(aiSessions).where(isAmong(aiSessions.conversationId, ids));
  db.update(orders).set({ conversationId: null }).where(isAmong(orders.conversationId, ids)).run();
  db.update(aiUsageLogs).set({ sessionId: null }).where(inArray(aiUsageLogs.sessionId, sessions)).run();
  db.delete(aiSessions).where(isAmong(aiSessions.conversationId, ids)).run();
  deleteMessages(isAmong(messages.conversationId, ids));
  db.delete(conversations).where(isAmong(conversations.id, ids)).run();
}

/** Deletes messages with their photos, voice notes and other files. Returns the number of deleted messages. */
function deleteMessages(condition: SQL | undefined): number {
  const deleted = db.delete(messages).where(condition).returning({ path: messages.mediaPath }).all();
  const paths = [...new Set(deleted.flatMap(({ path }) => path ?? []))];
  // A file that was sent to several customers is stored once: it is deleted only if no other message shows it.
  const kept = db.selectDistinct({ path: messages.mediaPath }).from(messages).where(inArray(messages.mediaPath, paths));
  const needed = new Set(kept.all().map(({ path }) => path));
  for (const path of paths.filter((each) => !needed.has(each))) {
    afterCommit(() => void deleteFile(join(userDataFolder, path)));
  }
  return deleted.length;
}

export async function deleteFile(path: string): Promise<void> {
  try {
    await rm(path, { force: true });
  } catch (error) {
    loggerService.error('Customers', 'Um arquivo com dados de clientes não pôde ser apagado', error);
  }
}
