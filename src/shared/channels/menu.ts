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
  /** Products that the menu shows; ingredients are counted apart. */
  productCount: number;
  /** Deleting the category deletes these too, and takes them out of the recipes. */
  ingredientCount: number;
}

/** Its external code is the one that people know, never the composite one that ties it to iFood. */
export interface ProductSummary extends Product {
  extraGroupCount: number;
}

export interface ProductDetails extends Product {
  extraGroups: (ExtraGroup & { items: ExtraGroupItem[] })[];
  extras: ProductExtra[];
}

/** A photo of a printed menu: its file's bytes in base64, without a data-URL prefix. */
export interface MenuPhoto {
  imageBase64: string;
  mimeType: string;
}

export interface MenuChannels {
  'menu:getCategories': () => CategorySummary[];
  'menu:createCategory': (category: NewCategory) => Category;
  /** Null when no category has that id. */
  'menu:updateCategory': (change: CategoryChange) => Category | null;
  'menu:deleteCategory': (categoryId: number) => Outcome;
  'menu:reorderCategories': (order: SortOrder[]) => Outcome;

  /** Without a category: every product but the ingredients. */
  'menu:getProducts': (categoryId?: number | null) => ProductSummary[];
  'menu:getProduct': (productId: number) => ProductDetails | null;
  'menu:createProduct': (product: NewProduct) => Product;
  /**
   * Columns and lists that aren't given stay as they are. A list takes the place of the stored one, unless it holds
   * `only` the changes of it. Null when no product has that id.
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
  /** Uploads the catalogue to the web menu now. */
  'menu:syncOnline': () => Outcome;

  // The menu page's two switches. They change the menu here first and then wherever it is sold.
  'ifood:updateCategoryStatus': (change: { categoryId: number; active: boolean }) => Outcome;
  'ifood:adjustProductsStatus': (change: { productIds: number[]; active: boolean }) => Outcome;
}

export interface MenuEvents {
  'menu:updated': null;
}
