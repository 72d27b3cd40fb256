import { withErrorPrefix } from '@main/utils/error-prefix';

import { cloudAccountService } from '../../cloud-account.service';
import { digitalMenuSyncService } from '../../digital-menu-sync.service';
import type { Adapter } from './adapter';

export const digitalMenuAdapter: Adapter = {
  provider: 'digitalMenu',
  isConnected: () => cloudAccountService.getAiToken() !== undefined,
  createSender: () => () =>
    withErrorPrefix('Falha ao sincronizar com Cardápio Digital', () => digitalMenuSyncService.syncCatalog()),
  isOutage: () => true,
  takesAllAtOnce: true,
};
