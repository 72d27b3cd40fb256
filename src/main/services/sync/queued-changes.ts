import { db } from '@main/db';
import { isAmong } from '@main/db/conditions';
import { messageOf } from '@main/utils/errors';
import { menuSyncQueue } from '@shared/db/schema';
import { CHANGED, type SyncEntityType, type SyncPlatform } from '@shared/types/values';
import { and, asc, eq, lte, ne, type SQL, sql } from 'drizzle-orm';

export type QueuedChange = typeof menuSyncQueue.$inferSelect;

const now = sql<string>`datetime('now')`;

/**
 * What a platform has still to hear: first what a customer could order wrongly, and before what has failed, in the order in
 * which it changed.
 */
export const changesFor = (platform: SyncPlatform): QueuedChange[] => select(eq(menuSyncQueue.platform, platform));

/**
 * Those of them whose wait is over. Until it is known what the platform lists, the others wait; while people are to choose
 * what becomes of that, what `needsNoDecision` doesn't.
 */
export function dueChangesFor(
  platform: SyncPlatform,
  needsNoDecision: (change: QueuedChange) => boolean = () => false,
): QueuedChange[] {
  const due = select(and(eq(menuSyncQueue.platform, platform), lte(menuSyncQueue.scheduledFor, now)));
  const queuedMatch = due.length > 0 ? findQueuedMatch(platform) : undefined;
  if (!queuedMatch) return due;
  return due.filter(
    (change) => change.entityType === 'listing' || (queuedMatch.status === 'undecided' && needsNoDecision(change)),
  );
}

/** Waits while it isn't known here what the platform lists. */
export const findQueuedMatch = (platform: SyncPlatform): QueuedChange | undefined =>
  select(and(eq(menuSyncQueue.platform, platform), eq(menuSyncQueue.entityType, 'listing')))[0];

const select = (condition: SQL | undefined) =>
  db
    .select()
    .from(menuSyncQueue)
    .where(condition)
    .orderBy(asc(menuSyncQueue.canWait), asc(menuSyncQueue.attempts), asc(menuSyncQueue.id))
    .all();

/** What changed again meanwhile has a higher version: it isn't the same change. */
const isSame = ({ id, version }: QueuedChange) => and(eq(menuSyncQueue.id, id), eq(menuSyncQueue.version, version));

/** The platform has them. */
export function settle(changes: QueuedChange[]): void {
  for (const change of changes) db.delete(menuSyncQueue).where(isSame(change)).run();
}

/** The platform has heard this `part` of a change, whose rest still waits. */
export const settlePart = (change: QueuedChange, part: number): void =>
  void db
    .update(menuSyncQueue)
    .set({ changed: change.changed & ~part, version: change.version + 1 })
    .where(isSame(change))
    .run();

/** Notes that the changes are part of a whole menu that was uploaded. A further change of the same target ends that. */
export function noteUploaded(changes: QueuedChange[]): void {
  for (const change of changes) db.update(menuSyncQueue).set({ status: 'uploaded' }).where(isSame(change)).run();
}

/**
 * Keeps a change that the platform has just taken, to send it again after so many seconds: the new version keeps `settle`
 * from deleting it. Changes that are part of an uploaded menu aren't repeated.
 */
export const repeatIn = (seconds: number, change: QueuedChange): void =>
  void db
    .update(menuSyncQueue)
    .set({
      version: change.version + 1,
      status: 'pending',
      attempts: 0,
      lastError: null,
      scheduledFor: sql`datetime('now', ${`+${seconds} seconds`})`,
    })
    .where(and(isSame(change), ne(menuSyncQueue.status, 'uploaded')))
    .run();

/** It is what the platform asks already: an offer there may have a former price beside it. */
export function settlePrice(platform: SyncPlatform, productId: number): void {
  const { changed, entityType, entityId } = menuSyncQueue;
  db.update(menuSyncQueue)
    .set({ changed: sql`${changed} & ~${CHANGED.price}` })
    .where(and(eq(menuSyncQueue.platform, platform), eq(entityType, 'product'), eq(entityId, productId)))
    .run();
}

/** What of a dish the platform has still to hear, as `CHANGED` counts it. */
export function unsentParts(platform: SyncPlatform, id: number, entityType: SyncEntityType = 'product'): number {
  const isAsked = and(eq(menuSyncQueue.entityType, entityType), eq(menuSyncQueue.entityId, id));
  return select(and(eq(menuSyncQueue.platform, platform), isAsked))[0]?.changed ?? 0;
}

const ATTEMPTS_BEFORE_ERROR = 5;
const STEP_S = 5;
const LONGEST_OUTAGE_WAIT_S = 10 * 60;
const LONGEST_WAIT_S = 24 * 60 * 60;

/**
 * They are tried again together, later each time, and the first, which failed, only once the others have had their turn:
 * it may be the only one that the platform can't take. `isRefused`: the platform heard them and said no, which only a
 * further change will mend as a rule.
 */
export function postpone(changes: QueuedChange[], error: unknown, { isRefused = false } = {}): void {
  const attempts = 1 + Math.max(...changes.map((change) => change.attempts));
  const steps =
    attempts <= ATTEMPTS_BEFORE_ERROR ? attempts : ATTEMPTS_BEFORE_ERROR * 2 ** (attempts - ATTEMPTS_BEFORE_ERROR);
  const wait = Math.min(steps * STEP_S, isRefused ? LONGEST_WAIT_S : LONGEST_OUTAGE_WAIT_S);
  for (const [index, change] of changes.entries()) {
    const seconds = index === 0 && changes.length > 1 ? 2 * wait : wait;
    db.update(menuSyncQueue)
      .set({
        attempts,
        status: isRefused || attempts >= ATTEMPTS_BEFORE_ERROR ? 'error' : 'pending',
        lastError: messageOf(error),
        scheduledFor: sql`datetime('now', ${`+${seconds} seconds`})`,
      })
      .where(isSame(change))
      .run();
  }
}

const LOOK_AGAIN_S = 60;

/** Only people can say what becomes of it. They may do so at the platform, too: it is looked at again soon. */
export const leaveToStaff = (change: QueuedChange, reason: string): void =>
  void db
    .update(menuSyncQueue)
    .set({
      attempts: change.attempts + 1,
      status: 'undecided',
      lastError: reason,
      scheduledFor: sql`datetime('now', ${`+${LOOK_AGAIN_S} seconds`})`,
    })
    .where(isSame(change))
    .run();

/** The platform knows already whether these dishes are on sale: what else has changed goes first. */
export function sendLast(platform: SyncPlatform, productIds: number[]): void {
  const { entityType, entityId } = menuSyncQueue;
  const isTheirs = and(eq(entityType, 'product'), isAmong(entityId, productIds));
  db.update(menuSyncQueue)
    .set({ canWait: true })
    .where(and(eq(menuSyncQueue.platform, platform), isTheirs))
    .run();
}

/** To be tried at once. What changed again meanwhile has a time of its own. */
export function makeDue(changes: QueuedChange[]): void {
  for (const change of changes) db.update(menuSyncQueue).set({ scheduledFor: now }).where(isSame(change)).run();
}

/** Whatever kept them back may be over. */
export const retryAll = (): void => void db.update(menuSyncQueue).set({ status: 'pending', scheduledFor: now }).run();
