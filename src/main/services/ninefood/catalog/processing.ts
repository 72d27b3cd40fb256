import { passedSince } from '@main/utils/clock';
import type { SyncEntityType } from '@shared/types/values';

import { changesFor, makeDue, type QueuedChange, repeatIn } from '../../sync/queued-changes';
import { getSettings, ninefood } from '../access';

/*
 * 99Food takes minutes to process an uploaded menu, and then undoes all changes that were sent meanwhile. So ZarnFood
 * sends these changes again.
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

export const isInLastMenuUpload = (type: SyncEntityType, id: number): boolean =>
  changesFor('ninefood').some(
    ({ entityType, entityId, status }) => entityType === type && entityId === id && status === 'uploaded',
  );

export function repeatAfterMenuProcessing(change: QueuedChange): void {
  const menus = tasksUnderWay().length;
  if (menus === 0) return;
  const mayOlderMenuUndoIt = menus > 1;
  repeatIn(Math.ceil(processingTimeLeft() / 1000), change, { evenIfUploaded: mayOlderMenuUndoIt });
}

export function noteProcessed(taskId: string): void {
  const { uploadTasks = [] } = getSettings();
  ninefood.update({ settings: { uploadTasks: uploadTasks.slice(uploadTasks.indexOf(taskId) + 1) } });
  makeDue(changesFor('ninefood'));
}
