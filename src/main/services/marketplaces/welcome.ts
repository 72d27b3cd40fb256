import { passedSince } from '@main/utils/clock';
import { CHANGED } from '@shared/types/values';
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
 * Called in the transaction that pairs a store, before it takes its place. The same one as before hears what it has missed.
 * For any other, no change that waits was meant: before it hears of the next one, what it lists is to be recognised. Where
 * it is another one, it asks its own prices, whatever was set here for the one before.
 */
export function welcomeStore(integration: Integration, marketplace: Marketplace, ids: (string | null | undefined)[]) {
  const isSame = integration.isSameStore(...ids);
  if (isSame) return tellMissedSteps(integration);
  settle(changesFor(marketplace.platform).filter(({ entityType }) => entityType !== 'listing'));
  replaceFormerPrices(marketplace, { isNew: isSame === undefined });
  enqueueMenuMatch(marketplace.platform, CHANGED.price);
}

function tellMissedSteps({ missedSteps }: Integration): void {
  for (const { externalId, status } of missedSteps) {
    const order = findByExternalId(externalId);
    if (!order || passedSince(parseUtc(order.createdAt)) > STEPS_COUNT_FOR_MS) continue;
    // Somebody may have pressed the button there.
    addToOutbox({ id: order.id, status }, ['status'], { mayHaveBeenSent: true });
  }
}
