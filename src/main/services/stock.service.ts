/*
 * Bundles the functions of the modules under `./stock` into one object, so that callers need a
 * single import. The class holds no state and adds no logic: a call through a field runs the
 * imported function directly. The blank lines group the fields by subject, from stock changes and
 * orders through recipes, listings and figures to counts and settings.
 */
import { calculateABCCurve } from './stock/abc-curve';
import { recalcAllRecipeCosts, recalcRecipeCost } from './stock/costs';
import { approveStockCount, createStockCount, listStockCounts, saveStockCount, submitStockCount } from './stock/counts';
import { getCMV, getStockDashboard, getStockTurnover } from './stock/figures';
import { getInventorySnapshot, getStockAlerts } from './stock/inventory';
import { acknowledgeAlert, adjustStock, batchAdjust, manualAdjust, receivePurchaseStock } from './stock/ledger';
import { exportMovements } from './stock/movement-export';
import { getAllMovements, getProductMovements } from './stock/movement-log';
import { processOrderStock, validateOrderStock } from './stock/order-stock';
import { getProductRecipe, saveProductRecipe } from './stock/recipes';
import { getReplenishmentSuggestions } from './stock/replenishment';
import { getSettings, updateSettings } from './stock/settings';

/**
 * Methods that change the stock join the caller's transaction. Methods that return a promise run their slow queries in
 * another thread, so that sales don't wait.
 */
export class StockService {
  /**
   * The functions are assigned as fields, so parameter and result types follow from their modules
   * and a changed signature reaches callers without an edit here. Fields belong to the instance
   * and not to the prototype: a mock must replace them on `stockService`, and a subclass can't
   * reach them through `super`.
   */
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
  readonly getAllMovements = getAllMovements;
  readonly getProductMovements = getProductMovements;
  readonly exportMovements = exportMovements;

  readonly getStockDashboard = getStockDashboard;
  readonly getCMV = getCMV;
  readonly getStockTurnover = getStockTurnover;
  readonly calculateABCCurve = calculateABCCurve;
  readonly getReplenishmentSuggestions = getReplenishmentSuggestions;

  readonly listStockCounts = listStockCounts;
  readonly createStockCount = createStockCount;
  readonly saveStockCount = saveStockCount;
  readonly submitStockCount = submitStockCount;
  readonly approveStockCount = approveStockCount;

  readonly getSettings = getSettings;
  readonly updateSettings = updateSettings;
}

/**
 * A module is evaluated once, so its importers share this instance.
 */
export const stockService = new StockService();
