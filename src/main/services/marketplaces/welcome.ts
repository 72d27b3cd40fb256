import { passedSince } from '@main/utils/clock';
import { MENU_MATCH } from '@shared/types/values';
import { parseUtc } from '@shared/utils/dates';

import { addToOutbox } from '../orders/outbox';
import { changesFor, removeIfUnchanged } from '../sync/queued-changes';
import { enqueueMenuMatch } from '../sync/sync-queue';
import { setFormerPricesToCurrent } from './catalogue/former-prices';
import type { Marketplace } from './catalogue/listed-menu';
import type { Integration } from './integration';
import { findByExternalId } from './orders';

const STEPS_COUNT_FOR_MS = 24 * 60 * 60_000;

export function welcomeStore(integration: Integration, marketplace: Marketplace, ids: (string | null | undefined)[]) {
  const isSame = integration.isSameStore(...ids);
  if (isSame) return tellMissedSteps(integration);
  const changesForFormerStore = changesFor(marketplace.platform).filter(({ entityType }) => entityType !== 'listing');
  removeIfUnchanged(changesForFormerStore);
  const isFirstStore = isSame === undefined;
  // Stores today's prices as a baseline, so that the menu comparison can tell which prices staff have changed since
  // this store was connected.
  setFormerPricesToCurrent(marketplace, { isFirstStore });
  enqueueMenuMatch(marketplace.platform, MENU_MATCH.keepsSetPrices);
}

/** Sends the marketplace the order statuses that were set while the store was disconnected. */
function tellMissedSteps({ missedSteps }: Integration): void {
  for (const { externalId, status } of missedSteps) {
    const order = findByExternalId(externalId);
    if (!order || passedSince(parseUtc(order.createdAt)) > STEPS_COUNT_FOR_MS) continue;
    // The marketplace refuses a status that staff have already set on its own page. `mayHaveBeenSent` keeps this from
    // being reported as a failure.
    addToOutbox({ id: order.id, status }, ['status'], { mayHaveBeenSent: true });
  }
}
