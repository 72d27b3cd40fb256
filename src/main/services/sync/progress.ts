import { announce } from '@main/events';
import { textFor } from '@main/utils/errors';
import type { SyncProgress, SyncProviderName } from '@shared/channels/catalog-sync';
import type { SyncEntityType } from '@shared/types/values';

import type { QueuedChange } from './queued-changes';

const EVENTS = {
  ifood: 'ifood:syncProgress',
  '99food': '99food:syncProgress',
  digitalMenu: 'digitalMenu:syncProgress',
} as const;

/** Shows the screens how far the menu is on its way to one place. */
export const announceProgress = (provider: SyncProviderName, progress: SyncProgress): void =>
  announce(EVENTS[provider], { provider, ...progress });

const LABELS: Record<SyncEntityType, string> = {
  product: 'produto',
  category: 'categoria',
  extraGroup: 'grupo de opcionais',
  extraGroupItem: 'opcional',
  all: 'cardápio completo',
};

/** What is over by then needs no watching: a new price must not cover the order board. */
const UNNOTICED_MS = 2000;

/** Lets people follow a pass that takes long or fails. Of an outage they hear once, and of its end. */
export function followPass(provider: SyncProviderName, changes: QueuedChange[]) {
  const start = Date.now();
  const isNews = changes.some(({ attempts }) => attempts === 0);
  let isFollowed = changes.some(({ attempts }) => attempts > 0);
  return {
    begin({ entityType }: QueuedChange, current: number, total: number): void {
      if (!isNews || Date.now() - start < UNNOTICED_MS) return;
      isFollowed = true;
      const step = `Sincronizando ${LABELS[entityType]} (${current}/${total})...`;
      announceProgress(provider, { inProgress: true, step, current, total });
    },
    end(failure: unknown): void {
      if (failure === undefined && isFollowed) announceProgress(provider, { inProgress: false, success: true });
      if (failure === undefined || !isNews) return;
      announceProgress(provider, { inProgress: false, success: false, error: textFor(failure) });
    },
  };
}
