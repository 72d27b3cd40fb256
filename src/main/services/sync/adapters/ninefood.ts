import { withErrorPrefix } from '@main/utils/error-prefix';

import { betweenExchanges } from '../../marketplaces/catalogue/exchange';
import { ninefood } from '../../ninefood/access';
import { isOutage } from '../../ninefood/api';
import { repeatIfUndone } from '../../ninefood/catalog/processing';
import { isSwitch, sendSwitch } from '../../ninefood/catalog/switches';
import { Look } from '../../ninefood/catalog/there';
import { ninefoodService } from '../../ninefood/ninefood.service';
import type { QueuedChange } from '../queued-changes';
import type { Adapter } from './adapter';

const { catalog } = ninefoodService;

async function send(change: QueuedChange, look: Look): Promise<void> {
  if (isSwitch(change) && (await sendSwitch(change, look))) return;
  const { entityType, entityId, action } = change;
  if (action === 'delete') return;
  if (entityType === 'all') await catalog.uploadMenu({ look });
  else if (entityType === 'listing') await catalog.matchMenuIfQueued();
  else if (entityType === 'category') await catalog.syncCategory(entityId, look);
  else if (entityType === 'extraGroup') await catalog.syncGroup(entityId, look);
  else if (entityType === 'extraGroupItem') await catalog.syncOption(entityId, look);
  else await catalog.syncProduct(entityId, look);
}

/** 99Food knows everything by its number here. */
export const ninefoodAdapter: Adapter = {
  provider: '99food',
  isConnected: () => ninefood.isActive(),
  goesFirst: isSwitch,
  startPass: () => {
    const look = new Look();
    return (change) => {
      const { entityType, entityId } = change;
      const failure =
        entityId === 0
          ? 'Falha no upload completo 99Food'
          : `Falha ao sincronizar ${entityType} (${entityId}) com 99Food`;
      return withErrorPrefix(failure, () =>
        betweenExchanges('99food', async () => {
          await send(change, look);
          repeatIfUndone(change);
        }),
      );
    };
  },
  isOutage,
};
