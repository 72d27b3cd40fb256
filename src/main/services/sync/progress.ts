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

export const announceProgress = (provider: SyncProviderName, progress: SyncProgress): void =>
  announce(EVENTS[provider], { provider, ...progress });

const LABELS: Record<SyncEntityType, string> = {
  product: 'produto',
  category: 'categoria',
  extraGroup: 'grupo de opcionais',
  extraGroupItem: 'opcional',
  all: 'cardápio completo',
  listing: 'cardápio da plataforma',
};

const SHOWN_AFTER_MS = 2000;

/**
 * Announces the progress of sending queued menu changes. Staff see it only if a change is new and sending takes over
 * two seconds.
 */
export function followPass(provider: SyncProviderName) {
  let progress: SyncProgress = { inProgress: true };
  let [hasNewChange, isLong, doStaffKnow] = [false, false, false];
  const show = () => {
    const isQuiet = !hasNewChange || !isLong;
    doStaffKnow ||= !isQuiet;
    announceProgress(provider, { ...progress, ...(isQuiet && { isQuiet }) });
  };
  const timer = setTimeout(() => {
    isLong = true;
    show();
  }, SHOWN_AFTER_MS);
  return {
    /**
     * Called before each change is sent. `changes` are all changes that are still due, beginning with the one that is
     * sent now.
     */
    begin(changes: QueuedChange[], current: number, total: number): void {
      hasNewChange ||= changes.some(({ attempts }) => attempts === 0);
      doStaffKnow ||= changes.some(({ attempts, entityType }) => attempts > 0 && entityType !== 'listing');
      const step =
        provider === 'digitalMenu'
          ? { step: 'Enviando alterações para o Cardápio Digital...' }
          : { step: `Sincronizando ${LABELS[changes[0]!.entityType]} (${current}/${total})...`, current, total };
      progress = { inProgress: true, ...step };
      show();
    },
    end(failure: unknown): void {
      clearTimeout(timer);
      // `UNDECIDED` is expected: a notice has already asked staff whether to keep the platform's menu or ZarnFood's.
      const isUnexpected = failure !== undefined && !isRefusal(failure, UNDECIDED);
      const isShown = isUnexpected ? hasNewChange : doStaffKnow;
      const outcome = failure === undefined ? { success: true } : { success: false, error: textFor(failure) };
      announceProgress(provider, { inProgress: false, ...outcome, ...(!isShown && { isQuiet: true }) });
    },
  };
}
