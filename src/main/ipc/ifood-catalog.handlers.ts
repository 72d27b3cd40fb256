/*
 * Connects the iFood catalog channels to the catalog part of the iFood service. The requests that
 * carry a change pass it on untouched, so checking its fields is left to the service. Service
 * calls run inside `attempt`, which turns a thrown error into an answer with `success: false`.
 */
import { IpcChannel } from '@shared/types/ipc.types';

import { ifoodService } from '../services/ifood/ifood.service';
import { attempt } from './attempt';
import { handle } from './register';

export function registerIFoodCatalogHandlers(): void {
  const { catalog } = ifoodService;
  handle(IpcChannel.IFOOD_DOWNLOAD_CATALOG, (_event, options) =>
    attempt('IFood', 'Erro ao baixar catálogo iFood', () => catalog.downloadCatalogFromIfood(options)),
  );
  // Both channels start the same sync, so a change to this handler affects uploading and syncing
  // alike.
  for (const channel of [IpcChannel.IFOOD_UPLOAD_CATALOG, IpcChannel.IFOOD_SYNC_CATALOG]) {
    handle(channel, () => attempt('IFood', 'Erro no syncLocalToIfood', () => catalog.syncLocalToIfood()));
  }
  // The zero comes before the spread so that a count in the result replaces it: a result with
  // `matchedCount: 12` gives 12, and a failed attempt without a count still gives 0.
  handle(IpcChannel.IFOOD_AUTO_MATCH_CATALOG, async () => ({
    matchedCount: 0,
    ...(await attempt('IFood', 'Erro em autoMatchCatalog', () => catalog.autoMatchCatalog())),
  }));
  handle(IpcChannel.IFOOD_UPDATE_CATEGORY_STATUS, (_event, change) =>
    attempt('IFood', 'Erro em updateCategoryStatus', () => catalog.updateCategoryStatus(change)),
  );
  handle(IpcChannel.IFOOD_ADJUST_PRODUCTS_STATUS, (_event, change) =>
    attempt('IFood', 'Erro em adjustProductsStatus', () => catalog.adjustProductsStatus(change)),
  );
  handle(IpcChannel.IFOOD_ADJUST_CATEGORY_PRICES, (_event, change) =>
    attempt('IFood', 'Erro em adjustCategoryPrices', () => catalog.adjustCategoryPrices(change)),
  );
  handle(IpcChannel.IFOOD_ADJUST_PRODUCTS_PRICES, (_event, change) =>
    attempt('IFood', 'Erro em adjustProductsPrices', () => catalog.adjustProductsPrices(change)),
  );
}
