import { passedSince } from '@main/utils/clock';
import type { SyncEntityType } from '@shared/types/values';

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
  if (!lastSyncAt || !getSettings().uploadTasks?.length) return 0;
  return Math.max(0, LONGEST_PROCESSING_MS - passedSince(new Date(lastSyncAt)));
}

export const isProcessingMenu = (): boolean => processingTimeLeft() > 0;

/** 99Food's ids for the uploaded menus that it is processing, the oldest first. */
export const tasksUnderWay = (): string[] => (isProcessingMenu() && getSettings().uploadTasks) || [];

/** True if a queued change of a dish, option group, option or category was part of our last menu upload. */
export const isUploaded = (type: SyncEntityType, id: number): boolean =>
  changesFor('ninefood').some(
    ({ entityType, entityId, status }) => entityType === type && entityId === id && status === 'uploaded',
  );

/**
 * Called after 99Food has accepted a single change. If 99Food is still processing an older menu, that menu will undo
 * the change. So the change is queued once more.
 */
export function repeatIfUndone(change: QueuedChange): void {
  const menus = tasksUnderWay().length;
  // Normally, a change that the last uploaded menu contains isn't repeated. But if 99Food is processing an older menu
  // before that one, the older menu would undo the change for some minutes.
  if (menus > 0) repeatIn(Math.ceil(processingTimeLeft() / 1000), change, { isUploadedToo: menus > 1 });
}

/**
 * Called when 99Food has processed the menu of the upload `taskId`. All queued changes become due now, including those
 * that `repeatIfUndone` has queued once more.
 */
export function noteProcessed(taskId: string): void {
  const { uploadTasks = [] } = getSettings();
  ninefood.update({ settings: { uploadTasks: uploadTasks.slice(uploadTasks.indexOf(taskId) + 1) } });
  makeDue(changesFor('ninefood'));
}
