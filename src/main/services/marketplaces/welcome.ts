import { passedSince } from '@main/utils/clock';
import { parseUtc } from '@shared/utils/dates';

import { noteErrands } from '../orders/outbox';
import { changesFor, settle } from '../sync/queued-changes';
import { notePrices } from './catalogue/former-prices';
import type { Marketplace } from './catalogue/listed-menu';
import type { Integration } from './integration';
import { findByExternalId } from './orders';

const STEPS_COUNT_FOR_MS = 24 * 60 * 60_000;

/**
 * Called in the transaction that pairs a store, before it takes its place. The same one as before hears what it has missed.
 * For any other, no change that waits was meant: it is at most to be recognised what it lists. And it asks its own prices,
 * whatever was set here until now.
 */
export function welcomeStore(integration: Integration, marketplace: Marketplace, ids: (string | null | undefined)[]) {
  if (integration.isSameStore(...ids)) return tellMissedSteps(integration);
  settle(changesFor(marketplace.platform).filter(({ entityType }) => entityType !== 'listing'));
  notePrices(marketplace);
}

function tellMissedSteps({ missedSteps }: Integration): void {
  for (const { externalId, status } of missedSteps) {
    const order = findByExternalId(externalId);
    if (!order || passedSince(parseUtc(order.createdAt)) > STEPS_COUNT_FOR_MS) continue;
    // Somebody may have pressed the button there.
    noteErrands({ id: order.id, status }, ['status'], { mayBeKnown: true });
  }
}
