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
  /** True when nothing is short. */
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
  /** What lies on the shelf, at average cost. */
  inventoryValue: number;
  /** Cost of the goods sold in the last 30 days, without those that came back. */
  cmv: number;
  /** Purchases received whole since the first of the month. */
  monthlyPurchases: number;
}

export type ListedMovement = StockMovement & { productName: string; productUnit: string };

export interface MovementLog {
  /** Newest first. */
  movements: ListedMovement[];
  /** Of all pages. */
  total: number;
  page: number;
  limit: number;
}

export interface AbcCurveItem {
  productId: number;
  /** As it was sold. */
  name: string;
  quantitySold: number;
  revenue: number;
  cumulativeRevenue: number;
  /** 0 to 100. */
  percentage: number;
  cumulativePercentage: number;
  class: 'A' | 'B' | 'C';
}

export interface AbcCurve {
  totalRevenue: number;
  /** By revenue, highest first. */
  products: AbcCurveItem[];
}

/** By the products' minimum, or by what was sold and consumed in a period. */
export type ReplenishmentMode = 'minimo' | 'vendas';

export interface ReplenishmentSuggestion {
  productId: number;
  productName: string;
  currentStock: number;
  stockUnit: string;
  minStock: number;
  /** With 'minimo' only. */
  maxStock?: number;
  /** With 'vendas' only: what went out in a day. */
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
  /** The stock when it was counted: what is sold afterwards is no divergence. */
  systemQuantity: number;
  divergence: number;
  divergenceValue: number;
}

/** `notes` has its lines in JSON: `countLines` reads them. */
export type StockCount = typeof stockCounts.$inferSelect;

/** What is to be counted begins as it stands. */
export type ProductToCount = InventoryProduct & Pick<StockCountLine, 'countedQuantity' | 'divergence'>;

/** Who acts is whoever is signed in. The name given here counts only where nobody is. */
interface ActedBy {
  user?: string;
}

/** These answer with their data and reject with a message for the person at the screen. */
export interface StockChannels {
  'stock:dashboard': () => StockDashboard;
  /** By name. */
  'stock:getProducts': (categoryId?: number | null) => InventoryProduct[];
  'stock:getMovements': (filters?: MovementFilters) => MovementLog;
  /** The movements of all pages, for a spreadsheet. Answers the file's path. */
  'stock:export': (filters?: MovementFilters) => string;
  /** Newest first. */
  'stock:productMovements': (request: { productId: number; dateRange?: StockPeriod }) => StockMovement[];
  /** Newest first. */
  'stock:getAlerts': (filter?: StockAlertFilter) => StockAlert[];
  'stock:manualAdjust': (adjustment: ManualStockAdjustment) => { success: true };
  /** All or none. What comes in with a cost and a supplier changes the average and the supplier's price too. */
  'stock:batchAdjust': (batch: StockBatch & ActedBy) => { success: true };
  'stock:acknowledgeAlert': (request: { alertId: number } & ActedBy) => { success: true };

  'stock:abcCurve': (period?: StockPeriod) => AbcCurve;
  'stock:replenishment': (request: { mode?: ReplenishmentMode } & StockPeriod) => ReplenishmentSuggestion[];
  'stock:turnover': (period?: StockPeriod) => StockTurnover;
  'stock:cmv': (period?: StockPeriod) => number;

  'stock:balanceCreate': (count: NewStockCount & ActedBy) => { session: StockCount; products: ProductToCount[] };
  /**
   * Keeps what was counted just now, each product measured against its stock of this moment. Send a product as soon as
   * its quantity is typed: the count can then go on while selling, later, and on another screen.
   */
  'stock:balanceSave': (request: { countId: number; items: CountedProduct[] }) => { success: true };
  /** What was saved needn't be sent again. Products that nobody counted keep their stock. */
  'stock:balanceSubmit': (request: { countId: number; items?: CountedProduct[] } & ActedBy) => { success: true };
  /** Refused to whoever is no administrator or manager. */
  'stock:balanceApprove': (request: { countId: number }) => { success: true };
  /** Newest first. Years of counts have thousands of lines: with 'open' only the open one brings its own. */
  'stock:balanceList': (lines?: 'open') => StockCount[];

  'stock:getSettings': () => StockSettings;
  'stock:updateSettings': (settings: Partial<StockSettings>) => { success: true };
  'stock:getRecipe': (productId: number) => RecipeLine[];
  /**
   * The whole recipe, or with 'changes' only its lines that changed: a new one has no id, one that goes is `removed`.
   */
  'stock:saveRecipe': (
    recipe: { productId: number; items: EntryChange<RecipeItem>[] },
    only?: 'changes',
  ) => { success: true };
  'stock:recalcRecipeCost': (productId: number) => { success: true };
}

export interface StockEvents {
  /** Without a product when the change concerns no single one. */
  'stock:updated': { productId?: number };
}
