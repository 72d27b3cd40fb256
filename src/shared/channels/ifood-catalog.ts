import type { CategoryPricesChange, ProductsPricesChange } from '../schemas/price-adjustment';
import type { Outcome } from '../types/outcome';

export interface UploadedMenu {
  publishedProducts: number;
  /** Products that iFood has refused, each with the reason, as a text for the user. */
  refusedProducts: string[];
}

/** Requests that send our menu to iFood or bring iFood's menu to ZarnFood. */
export interface IFoodCatalogChannels {
  /** Copies iFood's menu to ZarnFood. With `wipeLocal`, our menu is deleted first. */
  'ifood:downloadCatalog': (options: {
    wipeLocal: boolean;
  }) => Outcome<{ importedCategories: number; importedProducts: number }>;
  /** Replaces iFood's menu by ours. `ifood:syncCatalog` does the same. */
  'ifood:uploadCatalog': () => Outcome<UploadedMenu>;
  'ifood:syncCatalog': () => Outcome<UploadedMenu>;
  'ifood:autoMatchCatalog': () => { matchedCount: number; error?: string };
  'ifood:adjustCategoryPrices': (change: CategoryPricesChange) => Outcome;
  'ifood:adjustProductsPrices': (change: ProductsPricesChange) => Outcome;
}
