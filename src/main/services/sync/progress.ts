import { announce } from '@main/events';
import type { SyncProgress, SyncProviderName } from '@shared/channels/catalog-sync';

const EVENTS = {
  ifood: 'ifood:syncProgress',
  '99food': '99food:syncProgress',
  digitalMenu: 'digitalMenu:syncProgress',
} as const;

/** Shows the screens how far the menu is on its way to one place. */
export const announceProgress = (provider: SyncProviderName, progress: SyncProgress): void =>
  announce(EVENTS[provider], { provider, ...progress });
