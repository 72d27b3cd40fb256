import { transaction } from '@main/db';
import { passedSince, onClockCorrected } from '@main/utils/clock';
import { isRefusal, Refusal } from '@main/utils/errors';
import { repeat } from '@main/utils/repeat';
import { SYNC_PLATFORMS, type SyncPlatform } from '@shared/types/values';
import { parseUtc } from '@shared/utils/dates';

import { loggerService } from '../logger.service';
import { isExchanging } from '../marketplaces/catalogue/exchange';
import { bringPictures } from '../marketplaces/catalogue/pictures';
import { makeCodesUnique } from '../menu/codes';
import { retryWhenReachable } from '../outages';
import { type Adapter, UNDECIDED } from './adapters/adapter';
import { digitalMenuAdapter } from './adapters/digital-menu';
import { ifoodAdapter } from './adapters/ifood';
import { ninefoodAdapter } from './adapters/ninefood';
import { followPass } from './progress';
import {
  changesFor,
  dueChangesFor,
  makeDue,
  postpone,
  type QueuedChange,
  retryAll,
  removeIfUnchanged,
} from './queued-changes';

const POLLING_INTERVAL_MS = 5000;
const WEB_MENU_POLLING_INTERVAL_MS = 500;
const LONGEST_WAIT_FOR_EDITS_MS = 10_000;
const STILL_BEHIND = 'Uma mudança do cardápio ainda não chegou à plataforma. Ela será enviada de novo.';

const ADAPTERS: Record<SyncPlatform, Adapter> = {
  ifood: ifoodAdapter,
  ninefood: ninefoodAdapter,
  digital_menu: digitalMenuAdapter,
};

const OUTLETS = { ifood: 'ifood', ninefood: '99food', digital_menu: 'cardapio' } as const;

/**
 * Starts sending queued menu changes to the platforms. Each platform has its own timer, so that a slow one delays no
 * other.
 */
export function startSyncWorker(): void {
  loggerService.info('SyncWorker', 'Iniciando worker de sincronização de cardápio');
  retryAll();
  // A wrong clock may have scheduled changes for hours later, so all are sent when the clock is corrected.
  onClockCorrected(retryAll);
  for (const platform of SYNC_PLATFORMS) {
    const interval = ADAPTERS[platform].takesAllAtOnce ? WEB_MENU_POLLING_INTERVAL_MS : POLLING_INTERVAL_MS;
    repeat(`sincronização do cardápio (${platform})`, interval, () => processPlatform(platform));
  }
  transaction(makeCodesUnique); // earlier versions let two dishes have the same "Código PDV"
  // Downloads photos from the marketplaces' menus that are still missing because an earlier download failed.
  void bringPictures();
}

/**
 * Sends a platform's queued menu changes. Reads the queue again after each one, because a new change may be urgent,
 * such as a sold-out dish.
 */
export async function processPlatform(platform: SyncPlatform): Promise<void> {
  const adapter = ADAPTERS[platform];
  const readDue = () => {
    const due =
      adapter.isConnected() && !isExchanging(adapter.provider)
        ? dueChangesFor(platform, adapter.isSentBeforeMatch)
        : [];
    return adapter.takesAllAtOnce && due.length > 0 && areStaffStillEditing(platform, due) ? [] : due;
  };
  let due = readDue();
  if (due.length === 0) return;
  const progress = followPass(adapter.provider);
  const send = adapter.createSender();
  let failure: unknown;
  for (let done = 0; due.length > 0; due = readDue()) {
    const batch = adapter.takesAllAtOnce ? due : due.slice(0, 1);
    progress.begin(due, done + 1, done + due.length - batch.length + 1);
    done++;
    try {
      await send(due[0]!);
      removeIfUnchanged(batch);
    } catch (error) {
      if (isRefusal(error, UNDECIDED)) {
        failure ??= error;
        continue;
      }
      failure = error;
      loggerService.error('SyncWorker', `${platform}: uma mudança do cardápio fica para depois`, error);
      const isOutage = adapter.isOutage(error);
      postpone(isOutage ? due : batch, error, { isRefused: !isOutage });
      if (!isOutage) continue;
      const waiting = due;
      retryWhenReachable(OUTLETS[platform], () => makeDue(waiting));
      break;
    }
  }
  // Staff aren't told of a success while a failed change waits for its next attempt (status `pending`).
  const isBehind = changesFor(platform).some(({ attempts, status }) => attempts > 0 && status === 'pending');
  progress.end(failure ?? (isBehind ? new Refusal(STILL_BEHIND) : undefined));
}

const areStaffStillEditing = (platform: SyncPlatform, due: QueuedChange[]): boolean =>
  due.every(({ scheduledFor }) => passedSince(parseUtc(scheduledFor)) < LONGEST_WAIT_FOR_EDITS_MS) &&
  changesFor(platform).some(({ id, attempts }) => attempts === 0 && due.every((change) => change.id !== id));
