import type { SyncProviderName } from '@shared/channels/catalog-sync';

import type { QueuedChange } from '../queued-changes';

/** The code of a refusal that people have heard of: they are to choose first. */
export const UNDECIDED = 'menu_undecided';

/** How one place that sells the menu hears of its changes. */
export interface Adapter {
  /** As the screens know it. */
  provider: SyncProviderName;
  /** Whether anybody there would listen. Until then its changes wait. */
  isConnected: () => boolean;
  /**
   * Sends the changes of one pass, which may share what the place has said. Resolves once the place shows what a change left
   * here, or has no use for it.
   */
  startPass: () => (change: QueuedChange) => Promise<unknown>;
  /** What is told even while people are to choose what becomes of the place's own menu. */
  needsNoDecision?: (change: QueuedChange) => boolean;
  /** Whether a failure says nothing of the change itself: the next one would fare no better. */
  isOutage: (error: unknown) => boolean;
  /** Only the whole menu can be sent, and with it all changes. */
  takesAllAtOnce?: boolean;
}
