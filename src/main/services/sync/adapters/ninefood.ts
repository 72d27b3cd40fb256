import { withErrorPrefix } from '@main/utils/error-prefix';

import { betweenExchanges } from '../../marketplaces/catalogue/exchange';
import { ninefood } from '../../ninefood/access';
import { isOutage } from '../../ninefood/api';
import { NinefoodMenuCache } from '../../ninefood/catalog/menu-cache';
import { repeatAfterMenuProcessing } from '../../ninefood/catalog/processing';
import { isSwitch, sendSwitch } from '../../ninefood/catalog/switches';
import { ninefoodService } from '../../ninefood/ninefood.service';
import type { QueuedChange } from '../queued-changes';
import type { Adapter } from './adapter';

const { catalog } = ninefoodService;

async function send(change: QueuedChange, menuCache: NinefoodMenuCache): Promise<void> {
  if (isSwitch(change) && (await sendSwitch(change, menuCache)) === 'done') return;
  const { entityType, entityId, action } = change;
  if (action === 'delete') return;
  if (entityType === 'all') await catalog.uploadMenu({ menuCache });
  else if (entityType === 'listing') await catalog.matchMenuIfQueued();
  else if (entityType === 'category') await catalog.syncCategory(entityId, menuCache);
  else if (entityType === 'extraGroup') await catalog.syncGroup(entityId, menuCache);
  else if (entityType === 'extraGroupItem') await catalog.syncOption(entityId, menuCache);
  else await catalog.syncProduct(entityId, menuCache);
}

export const ninefoodAdapter: Adapter = {
  provider: '99food',
  isConnected: () => ninefood.isActive(),
  isSentBeforeMatch: isSwitch,
  createSender: () => {
    const menuCache = new NinefoodMenuCache();
    return (change) => {
      const { entityType, entityId } = change;
      const failure =
        entityId === 0
          ? 'Falha no upload completo 99Food'
          : `Falha ao sincronizar ${entityType} (${entityId}) com 99Food`;
      return withErrorPrefix(failure, () =>
        betweenExchanges('99food', async () => {
          await send(change, menuCache);
          repeatAfterMenuProcessing(change);
        }),
      );
    };
  },
  isOutage,
};
