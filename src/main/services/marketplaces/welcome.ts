import { changesFor, settle } from '../sync/queued-changes';
import { notePrices } from './catalogue/former-prices';
import type { Marketplace } from './catalogue/listed-menu';
import type { Integration } from './integration';

/**
 * Called in the transaction that pairs a store, before it takes its place. Unless it is the same one as before, nothing of
 * what waits was meant for it, and it asks its own prices, whatever changed here until now.
 */
export function welcomeStore(integration: Integration, marketplace: Marketplace, ids: (string | null | undefined)[]) {
  if (integration.isSameStore(...ids)) return;
  settle(changesFor(marketplace.platform).filter(({ entityType }) => entityType !== 'listing'));
  notePrices(marketplace);
}
