import type {
  CategoryChange,
  ExtraGroupChange,
  ExtraGroupItemChange,
  MenuImportItem,
  NewCategory,
  NewExtraGroup,
  NewExtraGroupItem,
  NewProduct,
  ProductChange,
  ProductWithOptionsChange,
  SortOrder,
} from '../schemas/menu';
import type { Outcome } from '../types/outcome';
import type { Category, ExtraGroup, ExtraGroupItem, Product, ProductExtra } from '../types/records';

export interface CategorySummary extends Category {
  /** The number of products in this category. Ingredients don't count, although they are stored as products, too. */
  productCount: number;
  /**
   * The number of ingredients in this category. Deleting the category deletes them, too, and removes them from recipes.
   */
  ingredientCount: number;
}

/**
 * A product for lists. `externalCode`, inherited from `Product`, is the restaurant's own code or, without one, the
 * dish's iFood id.
 */
export interface ProductSummary extends Product {
  extraGroupCount: number;
}

export interface ProductDetails extends Product {
  extraGroups: (ExtraGroup & { items: ExtraGroupItem[] })[];
  extras: ProductExtra[];
}

/** A photo of a printed menu. `imageBase64` has no data-URL prefix. */
export interface MenuPhoto {
  imageBase64: string;
  mimeType: string;
}

export interface MenuChannels {
  'menu:getCategories': () => CategorySummary[];
  'menu:createCategory': (category: NewCategory) => Category;
  /** Returns null if there is no such category. */
  'menu:updateCategory': (change: CategoryChange) => Category | null;
  'menu:deleteCategory': (categoryId: number) => Outcome;
  'menu:reorderCategories': (order: SortOrder[]) => Outcome;

  /**
   * Returns the products of one category, or of all if none is given. Products that are only used as ingredients aren't
   * included.
   */
  'menu:getProducts': (categoryId?: number | null) => ProductSummary[];
  'menu:getProduct': (productId: number) => ProductDetails | null;
  'menu:createProduct': (product: NewProduct) => Product;
  /**
   * By default, a list such as `extraGroups` replaces the stored one. With `only: 'changes'`, it contains only new and
   * changed entries, and those to delete, marked with `removed: true`.
   */
  'menu:updateProduct': (change: ProductWithOptionsChange, only?: 'changes') => Product | null;
  'menu:deleteProduct': (productId: number) => Outcome;
  'menu:toggleProductAvailability': (change: { id: number; available: boolean }) => Product | null;
  'menu:reorderProducts': (order: SortOrder[]) => Outcome;
  'menu:batchQuickUpdate': (changes: ProductChange[]) => Outcome;

  'menu:createExtraGroup': (group: NewExtraGroup) => ExtraGroup;
  'menu:updateExtraGroup': (change: ExtraGroupChange) => ExtraGroup | null;
  'menu:deleteExtraGroup': (groupId: number) => Outcome;
  'menu:createExtraItem': (item: NewExtraGroupItem) => ExtraGroupItem;
  'menu:updateExtraItem': (change: ExtraGroupItemChange) => ExtraGroupItem | null;
  'menu:deleteExtraItem': (itemId: number) => Outcome;

  'menu:importFromImage': (request: { images: MenuPhoto[] }) => Outcome<{ items: MenuImportItem[] }>;
  'menu:importSave': (request: { items: MenuImportItem[] }) => Outcome;
  'menu:importCatalog': (catalogJson: string) => Outcome;
  'menu:exportCatalog': () => string;
  'menu:generateProductImage': (subject: {
    name: string;
    description?: string | null;
  }) => Outcome<{ imagePath: string }>;
  /** Uploads our menu to the web menu at once, without waiting for the next automatic upload. */
  'menu:syncOnline': () => Outcome;

  // Despite their names, these two requests put categories or products on sale or off sale everywhere: in ZarnFood and
  // on all platforms.
  'ifood:updateCategoryStatus': (change: { categoryId: number; active: boolean }) => Outcome;
  'ifood:adjustProductsStatus': (change: { productIds: number[]; active: boolean }) => Outcome;
}

export interface MenuEvents {
  'menu:updated': null;
}
