import { passedSince } from '@main/utils/clock';
import { Refusal } from '@main/utils/errors';
import type { NineFoodSettings } from '@shared/channels/ninefood';
import type { SyncEntityType } from '@shared/types/values';

import { changesFor, makeDue, type QueuedChange, repeatIn, waitForProcessing } from '../../sync/queued-changes';
import { getSettings, ninefood } from '../access';

/*
 * 99Food takes minutes to process an uploaded menu, and then undoes all changes that were sent meanwhile. So ZarnFood
 * sends these changes again.
 */

/** If no event says that 99Food has processed a menu, the menu counts as processed after this time. */
const LONGEST_PROCESSING_MS = 10 * 60_000;

function processingTimeLeft(): number {
  const { lastSyncAt, settings = {} } = ninefood.latestStore ?? {};
  const { uploadTasks }: NineFoodSettings = settings;
  if (!lastSyncAt || !uploadTasks?.length) return 0;
  return Math.max(0, LONGEST_PROCESSING_MS - passedSince(new Date(lastSyncAt)));
}

export const isProcessingMenu = (): boolean => processingTimeLeft() > 0;

/** Throws while 99Food is processing an uploaded menu, because it still lists its old menu. */
export function refuseWhileProcessing(): void {
  if (isProcessingMenu())
    throw new Refusal('O 99Food ainda está processando o cardápio enviado. Tente de novo em alguns minutos.');
}

/** Postpones the comparison of the two menus until 99Food lists the uploaded one. */
export const matchAfterProcessing = (match: QueuedChange): void =>
  waitForProcessing(match, Math.ceil(processingTimeLeft() / 1000));

/** 99Food's ids for the uploaded menus that it is processing, the oldest first. */
export const tasksUnderWay = (): string[] => (isProcessingMenu() && getSettings().uploadTasks) || [];

/** What to keep of the store's record if staff connect the same store again while 99Food is processing a menu. */
export function uploadsUnderWay(): { lastSyncAt?: string | null; settings?: NineFoodSettings } {
  const { lastSyncAt, settings = {} } = ninefood.latestStore ?? {};
  const { uploadTasks, deletesUnread }: NineFoodSettings = settings;
  return isProcessingMenu() ? { lastSyncAt, settings: { uploadTasks, deletesUnread } } : {};
}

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
