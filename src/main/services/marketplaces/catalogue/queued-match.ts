import { transaction } from '@main/db';

import { parseExternalCode } from '../../menu/external-code';
import { notificationsService } from '../../notification.service';
import { changesFor, findQueuedMatch, removeIfUnchanged } from '../../sync/queued-changes';
import type { ListedCategory, ListedProduct, Marketplace } from './listed-menu';
import { explainUnclear, matchMenus, readListingRequest } from './match-menus';

export async function matchMenuIfQueued(from: Marketplace, readMenu: () => Promise<ListedCategory[]>): Promise<void> {
  if (!findQueuedMatch(from.platform)) return;
  const menu = await readMenu();
  transaction(() => {
    const listing = findQueuedMatch(from.platform);
    if (!listing) return;
    const { unknown, unclear, matchedCount } = matchMenus(from, menu, {
      codesMayBeOurIds: true,
      ...readListingRequest(listing.changed),
    });
    removeIfUnchanged([listing]);
    // If the two menus have no dish in common, staff get no notice: it would list the marketplace's whole menu.
    if (matchedCount === 0) return;
    // A dish that was deleted in ZarnFood needs no notice: a queued change takes it off sale at the marketplace.
    const leaving = changesFor(from.platform).filter(({ action }) => action === 'delete');
    const isLeaving = ({ sourceId }: ListedProduct) =>
      leaving.some(({ entityId, externalCode }) =>
        [String(entityId), parseExternalCode(externalCode).itemId].includes(sourceId),
      );
    const lines = [
      ...unclear.map(explainUnclear),
      ...unknown
        .filter((dish) => dish.isAvailable && !isLeaving(dish))
        .map(
          ({ name }) =>
            `${name}: está à venda no ${from.name}, mas não está no ZarnFood. Cadastre-o ou remova-o do ${from.name}.`,
        ),
    ];
    const wereStaffAskedBefore = from.platform === 'ninefood';
    if (lines.length > 0 && !wereStaffAskedBefore)
      notificationsService.notifyOfMenu(`Produtos do ${from.name} que não batem com o seu cardápio`, lines);
  });
}
