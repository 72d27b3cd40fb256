import type { CategoryPricesChange, ProductsPricesChange } from '../schemas/price-adjustment';
import type { Outcome } from '../types/outcome';

export interface UploadedMenu {
  publishedProducts: number;
  /** Those that iFood doesn't take, each with the reason. */
  refusedProducts: string[];
}

/** The menu on its way to iFood and back. */
export interface IFoodCatalogChannels {
  /** Brings iFood's menu here, after emptying the one here if asked. */
  'ifood:downloadCatalog': (options: {
    wipeLocal: boolean;
  }) => Outcome<{ importedCategories: number; importedProducts: number }>;
  /** Replaces iFood's menu by the one here. */
  'ifood:uploadCatalog': () => Outcome<UploadedMenu>;
  'ifood:syncCatalog': () => Outcome<UploadedMenu>;
  'ifood:autoMatchCatalog': () => { matchedCount: number; error?: string };
  'ifood:adjustCategoryPrices': (change: CategoryPricesChange) => Outcome;
  'ifood:adjustProductsPrices': (change: ProductsPricesChange) => Outcome;
}
