export const SYNC_PROVIDER_NAMES = ['ifood', '99food', 'digitalMenu'] as const;
export type SyncProviderName = (typeof SYNC_PROVIDER_NAMES)[number];

/** How far the menu's changes are on their way to one place that sells it. */
export interface SyncProgress {
  /** Left out, it is the event's own. */
  provider?: SyncProviderName;
  /** The last report of a pass says false. */
  inProgress: boolean;
  /** What is being done now, in Portuguese. */
  step?: string;
  /** Counted from 1. */
  current?: number;
  total?: number;
  success?: boolean;
  error?: string;
  /** Another provider's pass comes first. */
  isQueued?: boolean;
  /** Nothing to watch: it is over at once, or tries again what people have heard of. */
  isQuiet?: boolean;
}

export interface CatalogSyncEvents {
  'ifood:syncProgress': SyncProgress;
  '99food:syncProgress': SyncProgress;
  'digitalMenu:syncProgress': SyncProgress;
}
