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
 * Called when a store is connected, before its record replaces the previous store's. If it is the same store, ZarnFood
 * sends it the order statuses that were set while it was disconnected. Otherwise, its menu is compared with ZarnFood's.
 */
export function welcomeStore(integration: Integration, marketplace: Marketplace, ids: (string | null | undefined)[]) {
  const isSame = integration.isSameStore(...ids);
  if (isSame) return tellMissedSteps(integration);
  // Delete the changes that were queued for the previous store's menu. A queued comparison of the menus ('listing')
  // stays, because its options in the column `changed` also apply to the new store.
  settle(changesFor(marketplace.platform).filter(({ entityType }) => entityType !== 'listing'));
  // Staff may have set special prices for this marketplace. They are kept when the first store is connected (`isNew`).
  // When another store replaces it, the prices from the new store's menu overwrite them.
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
