import type { SyncProviderName } from '@shared/channels/catalog-sync';

import type { QueuedChange } from '../queued-changes';

/**
 * The error code of a menu change that can't be sent before staff have chosen which menu to keep: the platform's or
 * ZarnFood's.
 */
export const UNDECIDED = 'menu_undecided';

/** Sends queued menu changes to one platform. */
export interface Adapter {
  /** The id that the screens use for the platform, such as `99food`. The queue uses `ninefood`. */
  provider: SyncProviderName;
  /** Menu changes wait in the queue until the restaurant is connected to the platform. */
  isConnected: () => boolean;
  createSender: () => (change: QueuedChange) => Promise<unknown>;
  /**
   * True for changes that are sent before the two menus have been compared. The comparison may wait for staff's
   * decision, or for the platform to process an uploaded menu.
   */
  isSentBeforeMatch?: (change: QueuedChange) => boolean;
  /**
   * True for an error that isn't about the change itself, such as a lost connection: the other changes would fail, too.
   */
  isOutage: (error: unknown) => boolean;
  /** True if the platform only takes whole menus: then one upload sends all queued changes. */
  takesAllAtOnce?: boolean;
}
