import { isRefusal } from '@main/utils/errors';

import { ifood } from '../../ifood/access';
import { NOT_PAIRED, UNREACHABLE } from '../../ifood/catalog/client';
import { IfoodMenuCache } from '../../ifood/catalog/menu-cache';
import { ifoodService } from '../../ifood/ifood.service';
import { betweenExchanges } from '../../marketplaces/catalogue/exchange';
import type { Adapter } from './adapter';

const { catalog } = ifoodService;

/** Sends queued menu changes to iFood. A changed option is sent together with its dish. */
export const ifoodAdapter: Adapter = {
  provider: 'ifood',
  isConnected: () => ifood.isActive(),
  createSender: () => {
    const menuCache = new IfoodMenuCache();
    return ({ entityType, entityId, action, changed, externalCode }) =>
      betweenExchanges('ifood', async () => {
        if (entityType === 'listing') await catalog.matchMenuIfQueued(menuCache);
        else if (entityType === 'category') await catalog.syncCategory(entityId, changed, menuCache);
        else if (action === 'delete') await catalog.takeOffSale(externalCode);
        else await catalog.syncChange(entityId, menuCache);
      });
  },
  isOutage: (error) => isRefusal(error, UNREACHABLE) || isRefusal(error, NOT_PAIRED),
};
