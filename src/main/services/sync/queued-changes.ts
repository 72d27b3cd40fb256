import { db } from '@main/db';
import { isAmong } from '@main/db/conditions';
import { messageOf } from '@main/utils/errors';
import { menuSyncQueue } from '@shared/db/schema';
import { CHANGED, type SyncEntityType, type SyncPlatform } from '@shared/types/values';
import { and, asc, eq, lte, ne, type SQL, sql } from 'drizzle-orm';

export type QueuedChange = typeof menuSyncQueue.$inferSelect;

const now = sql<string>`datetime('now')`;

/** The changes that a platform hasn't got yet, in the order in which they are sent. */
export const changesFor = (platform: SyncPlatform): QueuedChange[] => select(eq(menuSyncQueue.platform, platform));

/**
 * Returns the changes to send now. Until the platform's menu has been compared with ZarnFood's, that is only the queue
 * entry for this comparison. If the comparison has to wait, `isSentBeforeMatch` says which changes are sent before.
 */
export function dueChangesFor(
  platform: SyncPlatform,
  isSentBeforeMatch: (change: QueuedChange) => boolean = () => false,
): QueuedChange[] {
  const due = select(and(eq(menuSyncQueue.platform, platform), lte(menuSyncQueue.scheduledFor, now)));
  const queuedMatch = due.length > 0 ? findQueuedMatch(platform) : undefined;
  if (!queuedMatch) return due;
  const { id: matchId, status } = queuedMatch;
  const isProcessingMenu = status === 'processing' && !due.some(({ id }) => id === matchId);
  const isMatchWaiting = status === 'undecided' || isProcessingMenu;
  return due.filter((change) => change.id === matchId || (isMatchWaiting && isSentBeforeMatch(change)));
}

/** The queue entry for comparing the platform's menu with ZarnFood's. Undefined if the menus needn't be compared. */
export const findQueuedMatch = (platform: SyncPlatform): QueuedChange | undefined =>
  select(and(eq(menuSyncQueue.platform, platform), eq(menuSyncQueue.entityType, 'listing')))[0];

const select = (condition: SQL | undefined) =>
  db
    .select()
    .from(menuSyncQueue)
    .where(condition)
    .orderBy(asc(menuSyncQueue.canWait), asc(menuSyncQueue.attempts), asc(menuSyncQueue.id))
    .all();

/**
 * An SQL condition that is true if the queue entry hasn't changed since it was read. Each edit raises the entry's
 * `version`.
 */
const isUnchanged = ({ id, version }: QueuedChange) =>
  and(eq(menuSyncQueue.id, id), eq(menuSyncQueue.version, version));

export function removeIfUnchanged(changes: QueuedChange[]): void {
  for (const change of changes) db.delete(menuSyncQueue).where(isUnchanged(change)).run();
}

/** Removes one part from a queued change, such as the price, after the platform has accepted this part. */
export const settlePart = (change: QueuedChange, part: number): void =>
  void db
    .update(menuSyncQueue)
    .set({ changed: change.changed & ~part, version: change.version + 1 })
    .where(isUnchanged(change))
    .run();

/** Notes that an upload of the whole menu contained these changes, so that they don't cause another upload. */
export function noteUploaded(changes: QueuedChange[]): void {
  for (const change of changes) db.update(menuSyncQueue).set({ status: 'uploaded' }).where(isUnchanged(change)).run();
}

export const repeatIn = (seconds: number, change: QueuedChange, { evenIfUploaded = false } = {}): void =>
  void db
    .update(menuSyncQueue)
    .set({
      version: change.version + 1, // `removeIfUnchanged` only deletes a change whose version is still the same
      status: sql`iif(${menuSyncQueue.status} = 'uploaded', 'uploaded', 'pending')`,
      attempts: 0,
      lastError: null,
      scheduledFor: sql`datetime('now', ${`+${seconds} seconds`})`,
    })
    .where(and(isUnchanged(change), evenIfUploaded ? undefined : ne(menuSyncQueue.status, 'uploaded')))
    .run();

export function removeQueuedPrice(platform: SyncPlatform, productId: number): void {
  const { changed, entityType, entityId } = menuSyncQueue;
  db.update(menuSyncQueue)
    .set({ changed: sql`${changed} & ~${CHANGED.price}` })
    .where(and(eq(menuSyncQueue.platform, platform), eq(entityType, 'product'), eq(entityId, productId)))
    .run();
}

export function unsentParts(platform: SyncPlatform, id: number, entityType: SyncEntityType = 'product'): number {
  const isAsked = and(eq(menuSyncQueue.entityType, entityType), eq(menuSyncQueue.entityId, id));
  return select(and(eq(menuSyncQueue.platform, platform), isAsked))[0]?.changed ?? 0;
}

const ATTEMPTS_BEFORE_ERROR = 5;
const STEP_S = 5;
const LONGEST_OUTAGE_WAIT_S = 10 * 60;
const LONGEST_WAIT_S = 24 * 60 * 60;

export function postpone(changes: QueuedChange[], error: unknown, { isRefused = false } = {}): void {
  const attempts = 1 + Math.max(...changes.map((change) => change.attempts));
  const steps =
    attempts <= ATTEMPTS_BEFORE_ERROR ? attempts : ATTEMPTS_BEFORE_ERROR * 2 ** (attempts - ATTEMPTS_BEFORE_ERROR);
  const wait = Math.min(steps * STEP_S, isRefused ? LONGEST_WAIT_S : LONGEST_OUTAGE_WAIT_S);
  const status = isRefused || attempts >= ATTEMPTS_BEFORE_ERROR ? 'error' : 'pending';
  for (const [index, change] of changes.entries()) {
    const seconds = index === 0 && changes.length > 1 ? 2 * wait : wait;
    db.update(menuSyncQueue)
      .set({
        attempts,
        // Staff still have to decide, even if the platform's menu couldn't be read this time.
        status: sql`iif(${menuSyncQueue.status} = 'undecided', 'undecided', ${status})`,
        lastError: messageOf(error),
        scheduledFor: sql`datetime('now', ${`+${seconds} seconds`})`,
      })
      .where(isUnchanged(change))
      .run();
  }
}

const LOOK_AGAIN_S = 60;

export const leaveToStaff = (change: QueuedChange, reason: string): void =>
  void db
    .update(menuSyncQueue)
    .set({
      attempts: 1, // waiting for staff isn't a failure: it must not lengthen the pause after the next failure
      status: 'undecided',
      lastError: reason,
      scheduledFor: sql`datetime('now', ${`+${LOOK_AGAIN_S} seconds`})`,
    })
    .where(isUnchanged(change))
    .run();

/** Lets the comparison of the menus wait until the platform has processed a menu that was uploaded to it. */
export const waitForProcessing = (match: QueuedChange, seconds: number): void =>
  void db
    .update(menuSyncQueue)
    .set({
      version: match.version + 1, // `removeIfUnchanged` only deletes a change whose version is still the same
      status: 'processing',
      scheduledFor: sql`datetime('now', ${`+${seconds} seconds`})`,
    })
    .where(isUnchanged(match))
    .run();

export function sendLast(platform: SyncPlatform, productIds: number[]): void {
  const { entityType, entityId } = menuSyncQueue;
  const isTheirs = and(eq(entityType, 'product'), isAmong(entityId, productIds));
  db.update(menuSyncQueue)
    .set({ canWait: true })
    .where(and(eq(menuSyncQueue.platform, platform), isTheirs))
    .run();
}

export function makeDue(changes: QueuedChange[]): void {
  for (const change of changes) db.update(menuSyncQueue).set({ scheduledFor: now }).where(isUnchanged(change)).run();
}

/** Makes all changes due at once, also those that were refused or wait for staff: the reason may be gone by now. */
export const retryAll = (): void => void db.update(menuSyncQueue).set({ status: 'pending', scheduledFor: now }).run();
