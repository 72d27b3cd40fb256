import { repeat } from '@main/utils/repeat';
import { SYNC_PLATFORMS, type SyncPlatform } from '@shared/types/values';

import { loggerService } from '../logger.service';
import { isExchanging } from '../marketplaces/catalogue/exchange';
import type { Adapter } from './adapters/adapter';
import { digitalMenuAdapter } from './adapters/digital-menu';
import { ifoodAdapter } from './adapters/ifood';
import { ninefoodAdapter } from './adapters/ninefood';
import { followPass } from './progress';
import { dueChangesFor, postpone, type QueuedChange, retryAll, settle, stillStands } from './queued-changes';

const POLLING_INTERVAL_MS = 5000;

const ADAPTERS: Record<SyncPlatform, Adapter> = {
  ifood: ifoodAdapter,
  ninefood: ninefoodAdapter,
  digital_menu: digitalMenuAdapter,
};

/** Brings what changes on the menu to every place that sells it. Each has its own pace: a slow one holds up no other. */
export function startSyncWorker(): void {
  loggerService.info('SyncWorker', 'Iniciando worker de sincronização de cardápio');
  retryAll();
  for (const platform of SYNC_PLATFORMS) {
    repeat(`sincronização do cardápio (${platform})`, POLLING_INTERVAL_MS, () => processPlatform(platform));
  }
}

/** Sends one place what is due there, in the order in which it first changed. */
export async function processPlatform(platform: SyncPlatform): Promise<void> {
  const adapter = ADAPTERS[platform];
  const changes = adapter.isConnected() && !isExchanging() ? dueChangesFor(platform) : [];
  if (changes.length === 0) return;
  const progress = followPass(adapter.provider, changes);
  const batches = adapter.takesAllAtOnce ? [changes] : changes.map((change) => [change]);
  let failure: unknown;
  for (const [index, batch] of batches.entries()) {
    const [change] = batch as [QueuedChange];
    progress.begin(change, index + 1, batches.length);
    // What changed again has a turn of its own.
    if (!batch.some(stillStands)) continue;
    try {
      await adapter.process(change);
      settle(batch);
    } catch (error) {
      failure = error;
      loggerService.error('SyncWorker', `${platform}: uma mudança do cardápio fica para depois`, error);
      const isOutage = adapter.isOutage(error);
      postpone(isOutage ? batches.slice(index).flat() : batch, error, { isRefused: !isOutage });
      if (isOutage) break;
    }
  }
  progress.end(failure);
}
