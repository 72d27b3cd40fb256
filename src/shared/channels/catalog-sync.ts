export const SYNC_PROVIDER_NAMES = ['ifood', '99food', 'digitalMenu'] as const;
export type SyncProviderName = (typeof SYNC_PROVIDER_NAMES)[number];

/** The progress of sending menu changes to one platform: iFood, 99Food or the web menu. */
export interface SyncProgress {
  /** The platform. If this field is missing, the event's name contains the platform, as in `ifood:syncProgress`. */
  provider?: SyncProviderName;
  /** True while changes are being sent, false in the last event. */
  inProgress: boolean;
  /** The present step, as a Portuguese text for the screen. */
  step?: string;
  /** The number of the present change, from 1 to `total`. */
  current?: number;
  total?: number;
  success?: boolean;
  error?: string;
  /** True while this platform waits for another one to finish. The screen then shows "Na fila". */
  isQueued?: boolean;
  isQuiet?: boolean;
}

export interface CatalogSyncEvents {
  'ifood:syncProgress': SyncProgress;
  '99food:syncProgress': SyncProgress;
  'digitalMenu:syncProgress': SyncProgress;
}
