import { passedSince } from '@main/utils/clock';
import { MENU_MATCH } from '@shared/types/values';
import { parseUtc } from '@shared/utils/dates';

import { addToOutbox } from '../orders/outbox';
import { changesFor, settle } from '../sync/queued-changes';
import { enqueueMenuMatch } from '../sync/sync-queue';
import { replaceFormerPrices } from './catalogue/former-prices';
import type { Marketplace } from './catalogue/listed-menu';
import type { Integration } from './integration';
import { findByExternalId } from './orders';

const STEPS_COUNT_FOR_MS = 24 * 60 * 60_000;

/**
 * Called in the transaction that pairs a store, before the former store's record is replaced. If it is the same store
 * as before, it gets the order statuses that it missed. Otherwise, its menu will be matched with ours.
 */
export function welcomeStore(integration: Integration, marketplace: Marketplace, ids: (string | null | undefined)[]) {
  const isSame = integration.isSameStore(...ids);
  if (isSame) return tellMissedSteps(integration);
  // Drops the changes that were queued for the former store's menu. Entries of the type 'listing' stay, because the new
  // store's menu must be compared with ours, too.
  settle(changesFor(marketplace.platform).filter(({ entityType }) => entityType !== 'listing'));
  // `isNew` is true if no store was paired before. Prices that staff have already set for this marketplace then stay.
  replaceFormerPrices(marketplace, { isNew: isSame === undefined });
  enqueueMenuMatch(marketplace.platform, MENU_MATCH.keepsSetPrices);
}

function tellMissedSteps({ missedSteps }: Integration): void {
  for (const { externalId, status } of missedSteps) {
    const order = findByExternalId(externalId);
    if (!order || passedSince(parseUtc(order.createdAt)) > STEPS_COUNT_FOR_MS) continue;
    // Staff may already have set this status on the marketplace's own page. With `mayHaveBeenSent`, a refusal for that
    // reason isn't reported as a failure.
    addToOutbox({ id: order.id, status }, ['status'], { mayHaveBeenSent: true });
  }
}
