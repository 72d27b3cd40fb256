import { IpcChannel } from '@shared/types/ipc.types';

import { ifoodService } from '../services/ifood/ifood.service';
import { attempt } from './attempt';
import { handle } from './register';

export function registerIFoodCatalogHandlers(): void {
  const { catalog } = ifoodService;
  handle(IpcChannel.IFOOD_UPDATE_CATEGORY_STATUS, (_event, change) =>
    attempt('IFood', 'Erro em updateCategoryStatus', () => catalog.updateCategoryStatus(change)),
  );
  handle(IpcChannel.IFOOD_ADJUST_PRODUCTS_STATUS, (_event, change) =>
    attempt('IFood', 'Erro em adjustProductsStatus', () => catalog.adjustProductsStatus(change)),
  );
}
