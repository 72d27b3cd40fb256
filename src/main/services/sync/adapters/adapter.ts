import type { SyncProviderName } from '@shared/channels/catalog-sync';

import type { QueuedChange } from '../queued-changes';

/** The error code of a change that waits for a decision of staff. They have got a notice about it. */
export const UNDECIDED = 'menu_undecided';

/** Sends queued menu changes to one platform. */
export interface Adapter {
  /** The platform's name in requests and events of the screens. */
  provider: SyncProviderName;
  /** Whether the platform can be called. Until then, its changes wait in the queue. */
  isConnected: () => boolean;
  /**
   * Called before due changes are sent one after another. Answers the function that sends each of them, with a cache of
   * the platform's menu that they share. That function resolves when the platform has accepted the change, or doesn't
   * need it.
   */
  startPass: () => (change: QueuedChange) => Promise<unknown>;
  /** True for changes that are sent even while staff have to choose between the platform's menu and ours. */
  needsNoDecision?: (change: QueuedChange) => boolean;
  /**
   * True for an error that isn't about the change itself, such as a lost connection: the other changes would fail, too.
   */
  isOutage: (error: unknown) => boolean;
  /** True if the platform only takes whole menus: then one upload sends all queued changes. */
  takesAllAtOnce?: boolean;
}
