import { announce } from '@main/events';
import { isRefusal, textFor } from '@main/utils/errors';
import type { SyncProgress, SyncProviderName } from '@shared/channels/catalog-sync';
import type { SyncEntityType } from '@shared/types/values';

import { UNDECIDED } from './adapters/adapter';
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

/** Tells how a pass goes. People watch one that takes long or fails; of an outage they hear once, and of its end. */
export function followPass(provider: SyncProviderName) {
  let progress: SyncProgress = { inProgress: true };
  let [isNews, isLong, wasShown] = [false, false, false];
  const show = () => {
    const isQuiet = !isNews || !isLong;
    wasShown ||= !isQuiet;
    announceProgress(provider, { ...progress, ...(isQuiet && { isQuiet }) });
  };
  const timer = setTimeout(() => {
    isLong = true;
    show();
  }, UNNOTICED_MS);
  return {
    /** `changes` are all that is still to be sent, the next one first. */
    begin(changes: QueuedChange[], current: number, total: number): void {
      isNews ||= changes.some(({ attempts }) => attempts === 0);
      wasShown ||= changes.some(({ attempts, entityType }) => attempts > 0 && entityType !== 'listing');
      const step =
        provider === 'digitalMenu'
          ? { step: 'Enviando alterações para o Cardápio Digital...' }
          : { step: `Sincronizando ${LABELS[changes[0]!.entityType]} (${current}/${total})...`, current, total };
      progress = { inProgress: true, ...step };
      show();
    },
    end(failure: unknown): void {
      clearTimeout(timer);
      // A notice has told of what is undecided.
      const isQuiet = failure === undefined || isRefusal(failure, UNDECIDED) ? !wasShown : !isNews;
      const outcome = failure === undefined ? { success: true } : { success: false, error: textFor(failure) };
      announceProgress(provider, { inProgress: false, ...outcome, ...(isQuiet && { isQuiet }) });
    },
  };
}
