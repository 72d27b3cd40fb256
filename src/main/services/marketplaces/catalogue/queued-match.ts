import { transaction } from '@main/db';

import { parseExternalCode } from '../../menu/external-code';
import { notificationsService } from '../../notification.service';
import { changesFor, listingFor, settle } from '../../sync/queued-changes';
import type { ListedCategory, ListedProduct, Marketplace } from './listed-menu';
import { explainUnclear, matchMenus, readListingRequest } from './match-menus';

/**
 * A menu that came from elsewhere knows nothing of what a marketplace lists already, nor of the prices there: published
 * as it is, each dish would stand there twice. The same holds of a store that sold there before it was paired. Does
 * nothing where its menu is known here.
 */
export async function matchMenuIfQueued(from: Marketplace, readMenu: () => Promise<ListedCategory[]>): Promise<void> {
  if (!listingFor(from.platform)) return;
  const menu = await readMenu();
  transaction(() => {
    const listing = listingFor(from.platform);
    if (!listing) return;
    const { unknown, unclear, matchedCount } = matchMenus(from, menu, {
      byNumber: true,
      ...readListingRequest(listing.changed),
    });
    settle([listing]);
    // Where it has none of ours, it has a menu of its own.
    if (matchedCount === 0) return;
    // What was deleted here stays there, off sale, or is about to be.
    const leaving = changesFor(from.platform).filter(({ action }) => action === 'delete');
    const isLeaving = ({ tie }: ListedProduct) =>
      leaving.some(({ entityId, externalCode }) =>
        [String(entityId), parseExternalCode(externalCode).itemId].includes(tie),
      );
    const lines = [
      ...unclear.map(explainUnclear),
      ...unknown
        .filter((dish) => dish.isAvailable && !isLeaving(dish))
        .map(({ name }) => `${name}: não está no cardápio daqui.`),
    ];
    // At 99Food people have chosen already what becomes of them.
    if (lines.length > 0 && from.platform === 'ifood')
      notificationsService.notifyOfMenu(`O ${from.name} lista pratos não reconhecidos`, lines);
  });
}
