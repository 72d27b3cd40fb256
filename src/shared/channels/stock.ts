import type { productRecipes, stockAlerts } from '../db/schema';
import type { BatchAdjustmentItem, ManualStockAdjustment, RecipeItem, StockAlertFilter } from '../schemas/stock';
import type { SettingsNamed } from '../settings';
import type { Product } from '../types/records';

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

export type InventoryProduct = Product & { categoryName: string; totalValue: number };

/** These answer with their data and reject with a message for the person at the screen. */
export interface StockChannels {
  'stock:getProducts': (categoryId?: number | null) => InventoryProduct[];
  /** Newest first. */
  'stock:getAlerts': (filter?: StockAlertFilter) => StockAlert[];
  'stock:manualAdjust': (adjustment: ManualStockAdjustment) => { success: true };
  'stock:batchAdjust': (batch: { items: BatchAdjustmentItem[]; user?: string }) => { success: true };
  'stock:acknowledgeAlert': (request: { alertId: number; user: string }) => { success: true };
  'stock:getSettings': () => StockSettings;
  'stock:updateSettings': (settings: Partial<StockSettings>) => { success: true };
  'stock:getRecipe': (productId: number) => RecipeLine[];
  'stock:saveRecipe': (recipe: { productId: number; items: RecipeItem[] }) => { success: true };
  'stock:recalcRecipeCost': (productId: number) => { success: true };
}

export interface StockEvents {
  /** Without a product when the change concerns no single one. */
  'stock:updated': { productId?: number };
}
