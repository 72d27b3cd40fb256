import type { productRecipes } from '../db/schema';
import type { SettingsNamed } from '../settings';
import type { Product } from '../types/records';
import type { StockMovementType } from '../types/values';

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

export type StockAdjustmentCategory = 'acerto' | 'perda' | 'consumo' | 'avaria' | 'doacao';

export interface ManualStockAdjustment {
  productId: number;
  /** What was counted, not the difference. */
  newQty: number;
  category?: StockAdjustmentCategory;
  reason?: string;
  user?: string;
}

export interface BatchAdjustmentItem {
  productId: number;
  /** Signed: above 0 adds to stock. */
  quantity: number;
  type: StockMovementType;
  reason?: string;
  category?: StockAdjustmentCategory;
}

export interface RecipeItem {
  ingredientId: number;
  /** What one unit of the product consumes. */
  quantity: number;
  unit?: string;
  notes?: string | null;
}

export type RecipeLine = typeof productRecipes.$inferSelect & { ingredient: Product };

export type InventoryProduct = Product & { categoryName: string; totalValue: number };

/** These answer with their data and reject with a message for the person at the screen. */
export interface StockChannels {
  'stock:getProducts': (categoryId?: number | null) => InventoryProduct[];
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
