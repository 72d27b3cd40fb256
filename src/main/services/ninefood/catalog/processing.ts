import { passedSince } from '@main/utils/clock';

import { changesFor, makeDue, type QueuedChange, repeatIn } from '../../sync/queued-changes';
import { getSettings, ninefood } from '../access';

/*
 * 99Food takes minutes to process an uploaded menu, and shows the former menu until then. A single change that is sent
 * meanwhile only reaches the former menu, and is lost when the uploaded one replaces it. So such changes are sent again
 * afterwards.
 */

/** If no event says that 99Food has processed a menu, the menu counts as processed after this time. */
const LONGEST_PROCESSING_MS = 10 * 60_000;

function processingTimeLeft(): number {
  const { lastSyncAt } = ninefood.get() ?? {};
  if (!lastSyncAt || !getSettings().uploadTask) return 0;
  return Math.max(0, LONGEST_PROCESSING_MS - passedSince(new Date(lastSyncAt)));
}

export const isProcessingMenu = (): boolean => processingTimeLeft() > 0;

/**
 * True if nothing has changed since the last upload, which 99Food still processes: another upload would be the same.
 */
export const isNewestMenuUnderWay = (): boolean =>
  isProcessingMenu() && changesFor('ninefood').every(({ status }) => status === 'uploaded');

/**
 * Called after 99Food has accepted a single change. If the uploaded menu will undo the change, it is queued once more.
 */
export function repeatIfUndone(change: QueuedChange): void {
  if (isProcessingMenu()) repeatIn(Math.ceil(processingTimeLeft() / 1000), change);
}

/**
 * Called when 99Food has processed an uploaded menu. Changes that this menu has undone are sent again. `taskId` says
 * which upload it was: if a newer menu was uploaded since, 99Food is still processing that one.
 */
export function noteProcessed(taskId: string): void {
  if (taskId === getSettings().uploadTask) ninefood.update({ settings: { uploadTask: undefined } });
  makeDue(changesFor('ninefood'));
}
