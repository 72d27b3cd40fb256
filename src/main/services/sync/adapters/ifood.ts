import { isRefusal } from '@main/utils/errors';

import { ifood } from '../../ifood/access';
import { NOT_PAIRED, UNREACHABLE } from '../../ifood/catalog/client';
import { IfoodMenuThere } from '../../ifood/catalog/menu-there';
import { ifoodService } from '../../ifood/ifood.service';
import { beforeExchange } from '../../marketplaces/catalogue/exchange';
import type { Adapter } from './adapter';

const { catalog } = ifoodService;

/** Options are sent with their product. */
export const ifoodAdapter: Adapter = {
  provider: 'ifood',
  isConnected: () => ifood.isActive(),
  startPass: () => {
    const there = new IfoodMenuThere();
    return ({ entityType, entityId, action, changed, externalCode }) =>
      beforeExchange('ifood', async () => {
        if (entityType === 'listing') await catalog.takeFirstLook(there);
        else if (entityType === 'category') await catalog.syncCategory(entityId, changed, there);
        else if (action === 'delete') await catalog.takeOffSale(externalCode);
        else await catalog.syncChange(entityId, there);
      });
  },
  isOutage: (error) => isRefusal(error, UNREACHABLE) || isRefusal(error, NOT_PAIRED),
};
