import type { SyncProviderName } from '@shared/channels/catalog-sync';

import type { QueuedChange } from '../queued-changes';

/**
 * The error code of a menu change that can't be sent before staff have chosen which menu to keep: the platform's or
 * ours.
 */
export const UNDECIDED = 'menu_undecided';

/** Sends queued menu changes to one platform. */
export interface Adapter {
  /** The platform's name for the screens, such as `99food`. In the queue, the same platform is called `ninefood`. */
  provider: SyncProviderName;
  /** True if the restaurant is connected to the platform. Until then, the platform's changes wait in the queue. */
  isConnected: () => boolean;
  /**
   * Called before a batch of changes is sent. Returns the function that sends a single change. It can cache the
   * platform's menu for the whole batch.
   */
  startPass: () => (change: QueuedChange) => Promise<unknown>;
  /**
   * Staff may have to choose whether to keep the platform's menu or ours. Returns true for changes that are sent before
   * they have chosen, such as a sold-out dish.
   */
  needsNoDecision?: (change: QueuedChange) => boolean;
  /**
   * True for an error that isn't about the change itself, such as a lost connection: the other changes would fail, too.
   */
  isOutage: (error: unknown) => boolean;
  /** True if the platform only takes whole menus: then one upload sends all queued changes. */
  takesAllAtOnce?: boolean;
}
