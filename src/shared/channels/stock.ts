import type { productRecipes, stockAlerts, stockCounts } from '../db/schema';
import type {
  CountedProduct,
  ManualStockAdjustment,
  MovementFilters,
  NewStockCount,
  RecipeItem,
  StockAlertFilter,
  StockBatch,
  StockPeriod,
} from '../schemas/stock';
import type { SettingsNamed } from '../settings';
import type { Product, StockMovement, Supplier } from '../types/records';
import type { EntryChange } from '../utils/changes';

export type StockSettings = SettingsNamed<'stock'>;

export interface InsufficientStockItem {
  id: number;
  name: string;
  available: number;
  required: number;
  unit: string;
}

export interface StockCheck {
  /** True if there is enough stock for all items. */
  valid: boolean;
  insufficientItems: InsufficientStockItem[];
}

export type RecipeLine = typeof productRecipes.$inferSelect & { ingredient: Product };

export type StockAlert = typeof stockAlerts.$inferSelect & { productName: string; stockUnit: string };

export type InventoryProduct = Product & { categoryName: string; totalValue: number; isMadeToOrder: boolean };

export interface StockDashboard {
  controlledProducts: number;
  lowStockProducts: number;
  outOfStockProducts: number;
  /** The value of the stock in reais, at average cost. */
  inventoryValue: number;
  /** The cost of the goods sold in the last 30 days, in reais, without returned goods. */
  cmv: number;
  /** The cost of the purchase orders that were completely received this month, in reais. */
  monthlyPurchases: number;
}

export type ListedMovement = StockMovement & { productName: string; productUnit: string };

export interface MovementLog {
  /** The movements of this page, the newest first. */
  movements: ListedMovement[];
  /** The number of movements on all pages together. */
  total: number;
  page: number;
  limit: number;
}

export interface AbcCurveItem {
  productId: number;
  /** The product's name when it was sold. A product that was renamed has one entry for each name. */
  name: string;
  quantitySold: number;
  revenue: number;
  cumulativeRevenue: number;
  /** The product's share of the revenue, in per cent. */
  percentage: number;
  cumulativePercentage: number;
  class: 'A' | 'B' | 'C';
}

export interface AbcCurve {
  totalRevenue: number;
  /** The products by revenue, the highest first. */
  products: AbcCurveItem[];
}

/**
 * What the suggested purchases are based on. `minimo`: the products' minimum stock. `vendas`: how much was sold and
 * used in a period.
 */
export type ReplenishmentMode = 'minimo' | 'vendas';

export interface ReplenishmentSuggestion {
  productId: number;
  productName: string;
  currentStock: number;
  stockUnit: string;
  minStock: number;
  maxStock?: number;
  /** How much is used on an average day. Only set if the suggestions are based on past sales. */
  avgDailySales?: number;
  suggestedQuantity: number;
  preferredSupplier: Supplier | null;
  unitCost: number;
}

export interface StockTurnover {
  cmv: number;
  inventoryValue: number;
  turnover: number;
  daysInPeriod: number;
  daysToSell: number;
}

export interface StockCountLine {
  productId: number;
  countedQuantity: number;
  /**
   * The stock that ZarnFood had stored when staff counted this product. Sales after that moment don't change the
   * divergence.
   */
  systemQuantity: number;
  divergence: number;
  divergenceValue: number;
}

/** A stock count. Its lines are stored as JSON in `notes`: read them with `countLines`. */
export type StockCount = typeof stockCounts.$inferSelect;

/** `countedQuantity` is the product's present stock until staff enter the counted quantity. */
export type ProductToCount = InventoryProduct & Pick<StockCountLine, 'countedQuantity' | 'divergence'>;

/** `user` is the name to record with the request if nobody is signed in. Otherwise, the signed-in user is recorded. */
interface ActedBy {
  user?: string;
}

/** If one of these requests fails, it throws an error with a message for the user. */
export interface StockChannels {
  'stock:dashboard': () => StockDashboard;
  /** Lists products with their stock, sorted by name. */
  'stock:getProducts': (categoryId?: number | null) => InventoryProduct[];
  'stock:getMovements': (filters?: MovementFilters) => MovementLog;
  /** Saves all movements that match the filters as a spreadsheet file, and returns its path. */
  'stock:export': (filters?: MovementFilters) => string;
  /** Lists a product's stock movements, the newest first. */
  'stock:productMovements': (request: { productId: number; dateRange?: StockPeriod }) => StockMovement[];
  /** Lists alerts, the newest first. */
  'stock:getAlerts': (filter?: StockAlertFilter) => StockAlert[];
  'stock:manualAdjust': (adjustment: ManualStockAdjustment) => { success: true };
  /** Books all stock changes, or none if one of them fails. */
  'stock:batchAdjust': (batch: StockBatch & ActedBy) => { success: true };
  'stock:acknowledgeAlert': (request: { alertId: number } & ActedBy) => { success: true };

  'stock:abcCurve': (period?: StockPeriod) => AbcCurve;
  'stock:replenishment': (request: { mode?: ReplenishmentMode } & StockPeriod) => ReplenishmentSuggestion[];
  'stock:turnover': (period?: StockPeriod) => StockTurnover;
  'stock:cmv': (period?: StockPeriod) => number;

  'stock:balanceCreate': (count: NewStockCount & ActedBy) => { session: StockCount; products: ProductToCount[] };
  /**
   * Saves counted quantities. Send each quantity as soon as staff have entered it, because it is compared with the
   * stock at the time of the request.
   */
  'stock:balanceSave': (request: { countId: number; items: CountedProduct[] }) => { success: true };
  /** Finishes a count, so that it can be approved. `items` only needs quantities that weren't saved before. */
  'stock:balanceSubmit': (request: { countId: number; items?: CountedProduct[] } & ActedBy) => { success: true };
  /** Corrects the stock by the differences that the count has found. Only administrators and managers may do this. */
  'stock:balanceApprove': (request: { countId: number }) => { success: true };
  'stock:balanceList': (linesOnlyOf?: 'open') => StockCount[];

  'stock:getSettings': () => StockSettings;
  'stock:updateSettings': (settings: Partial<StockSettings>) => { success: true };
  'stock:getRecipe': (productId: number) => RecipeLine[];
  /**
   * Saves a product's recipe. `items` is the whole recipe, or with `only: 'changes'` just the ingredients to add,
   * change or delete.
   */
  'stock:saveRecipe': (
    recipe: { productId: number; items: EntryChange<RecipeItem>[] },
    only?: 'changes',
  ) => { success: true };
  'stock:recalcRecipeCost': (productId: number) => { success: true };
}

export interface StockEvents {
  /** The stock has changed. `productId` is missing if several products may have changed. */
  'stock:updated': { productId?: number };
}
