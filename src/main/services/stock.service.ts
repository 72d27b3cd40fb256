import { recalcAllRecipeCosts, recalcRecipeCost } from './stock/costs';
import { getInventorySnapshot, getStockAlerts } from './stock/inventory';
import { acknowledgeAlert, adjustStock, batchAdjust, manualAdjust, receivePurchaseStock } from './stock/ledger';
import { processOrderStock, validateOrderStock } from './stock/order-stock';
import { getProductRecipe, saveProductRecipe } from './stock/recipes';
import { getSettings, updateSettings } from './stock/settings';

/**
 * The stock as other areas see it. Everything here is synchronous, joins the caller's transaction and throws a
 * message that a person can read; notices and events wait for the commit.
 */
export class StockService {
  readonly adjustStock = adjustStock;
  readonly manualAdjust = manualAdjust;
  readonly batchAdjust = batchAdjust;
  readonly receivePurchaseStock = receivePurchaseStock;
  readonly acknowledgeAlert = acknowledgeAlert;

  readonly processOrderStock = processOrderStock;
  readonly validateOrderStock = validateOrderStock;

  readonly getProductRecipe = getProductRecipe;
  readonly saveProductRecipe = saveProductRecipe;
  readonly recalcRecipeCost = recalcRecipeCost;
  readonly recalcAllRecipeCosts = recalcAllRecipeCosts;

  readonly getInventorySnapshot = getInventorySnapshot;
  readonly getStockAlerts = getStockAlerts;
  readonly getSettings = getSettings;
  readonly updateSettings = updateSettings;
}

export const stockService = new StockService();
