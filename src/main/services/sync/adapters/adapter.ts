import type { SyncProviderName } from '@shared/channels/catalog-sync';

import type { QueuedChange } from '../queued-changes';

/** The code of a refusal that people have heard of: until they have chosen, the place isn't connected. */
export const UNDECIDED = 'menu_undecided';

/** How one place that sells the menu hears of its changes. */
export interface Adapter {
  /** As the screens know it. */
  provider: SyncProviderName;
  /** Whether anybody there would listen. Until then its changes wait. */
  isConnected: () => boolean;
  /** Resolves once the place shows what the change left here, or has no use for it. */
  process: (change: QueuedChange) => Promise<unknown>;
  /** Whether a failure says nothing of the change itself: the next one would fare no better. */
  isOutage: (error: unknown) => boolean;
  /** Only the whole menu can be sent, and with it all changes. */
  takesAllAtOnce?: boolean;
}
