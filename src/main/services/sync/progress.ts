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
  listing: 'cardápio que já está lá',
};

/** What is over by then needs no watching: a new price must not cover the order board. */
const UNNOTICED_MS = 2000;

/** Lets people follow a pass that takes long or fails. Of an outage they hear once, and of its end. */
export function followPass(provider: SyncProviderName) {
  let progress: SyncProgress = { inProgress: true };
  let [isNews, isLong, isFollowed] = [false, false, false];
  const show = () => {
    if (!isNews || !isLong) return;
    isFollowed = true;
    announceProgress(provider, progress);
  };
  const timer = setTimeout(() => {
    isLong = true;
    show();
  }, UNNOTICED_MS);
  return {
    /** `changes` are all that is still to be sent, the next one first. */
    begin(changes: QueuedChange[], current: number, total: number): void {
      isNews ||= changes.some(({ attempts }) => attempts === 0);
      isFollowed ||= changes.some(({ attempts }) => attempts > 0);
      const what = `Sincronizando ${LABELS[changes[0]!.entityType]}`;
      progress =
        total === 1
          ? { inProgress: true, step: `${what}...` }
          : { inProgress: true, step: `${what} (${current}/${total})...`, current, total };
      show();
    },
    end(failure: unknown): void {
      clearTimeout(timer);
      if (failure === undefined && isFollowed) announceProgress(provider, { inProgress: false, success: true });
      if (failure === undefined || !isNews) return;
      announceProgress(provider, { inProgress: false, success: false, error: textFor(failure) });
    },
  };
}
