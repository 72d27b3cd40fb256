import { IpcChannel } from '@shared/types/ipc.types';

import { stockService } from '../services/stock.service';
import { handle } from './register';

const SUCCESS = { success: true } as const;

export function registerStockHandlers(): void {
  handle(IpcChannel.STOCK_GET_PRODUCTS, (_event, categoryId) => stockService.getInventorySnapshot(categoryId));
  // Whoever sees the sidebar sees how many wait.
  handle(IpcChannel.STOCK_GET_ALERTS, (_event, filter) => stockService.getStockAlerts(filter), 'staff');

  handle(IpcChannel.STOCK_MANUAL_ADJUST, (_event, adjustment) => {
    stockService.manualAdjust(adjustment);
    return SUCCESS;
  });
  handle(IpcChannel.STOCK_BATCH_ADJUST, (_event, { items, user }) => {
    stockService.batchAdjust(items, user);
    return SUCCESS;
  });
  handle(IpcChannel.STOCK_ACKNOWLEDGE_ALERT, (_event, { alertId, user }) => {
    stockService.acknowledgeAlert(alertId, user);
    return SUCCESS;
  });

  handle(IpcChannel.STOCK_GET_SETTINGS, () => stockService.getSettings(), 'staff');
  handle(IpcChannel.STOCK_UPDATE_SETTINGS, (_event, settings) => {
    stockService.updateSettings(settings);
    return SUCCESS;
  });

  handle(IpcChannel.STOCK_GET_RECIPE, (_event, productId) => stockService.getProductRecipe(productId));
  handle(IpcChannel.STOCK_SAVE_RECIPE, (_event, { productId, items }) => {
    stockService.saveProductRecipe(productId, items);
    return SUCCESS;
  });
  handle(IpcChannel.STOCK_RECALC_RECIPE_COST, (_event, productId) => {
    stockService.recalcRecipeCost(productId);
    return SUCCESS;
  });
}
