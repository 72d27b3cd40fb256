import type { CategoryPricesChange, ProductsPricesChange } from '../schemas/price-adjustment';
import type { Outcome } from '../types/outcome';

export interface UploadedMenu {
  publishedProducts: number;
  /** Products that iFood has refused, each with the reason, as a text for the user. */
  refusedProducts: string[];
}

export interface IFoodCatalogChannels {
  /**
   * Adds dishes from iFood's menu that are missing in ZarnFood's. If `wipeLocal` is true, iFood's menu replaces
   * ZarnFood's.
   */
  'ifood:downloadCatalog': (options: {
    wipeLocal: boolean;
  }) => Outcome<{ importedCategories: number; importedProducts: number }>;
  /** Replaces iFood's menu with ZarnFood's. */
  'ifood:uploadCatalog': () => Outcome<UploadedMenu>;
  /** Deprecated. Use `ifood:uploadCatalog`, it does the same. */
  'ifood:syncCatalog': () => Outcome<UploadedMenu>;
  'ifood:autoMatchCatalog': () => { matchedCount: number; error?: string };
  'ifood:adjustCategoryPrices': (change: CategoryPricesChange) => Outcome;
  'ifood:adjustProductsPrices': (change: ProductsPricesChange) => Outcome;
}
