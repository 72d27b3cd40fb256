import type { Outcome } from '../types/outcome';

export interface PriceAdjustment {
  /** Adds reais or per cent, or lets the general price hold at iFood too. */
  adjustmentType: 'fixed' | 'percentage' | 'equalize';
  value: number;
  target?: 'ifood' | 'general';
}

/** The menu on its way to iFood and back. */
export interface IFoodCatalogChannels {
  /** Brings iFood's menu here, after emptying the one here if asked. */
  'ifood:downloadCatalog': (options: {
    wipeLocal: boolean;
  }) => Outcome<{ importedCategories: number; importedProducts: number }>;
  /** Replaces iFood's menu by the one here. */
  'ifood:uploadCatalog': () => Outcome;
  'ifood:syncCatalog': () => Outcome;
  'ifood:autoMatchCatalog': () => { matchedCount: number; error?: string };
  'ifood:adjustCategoryPrices': (change: { categoryId: number } & PriceAdjustment) => Outcome;
  'ifood:adjustProductsPrices': (change: { productIds: number[] } & PriceAdjustment) => Outcome;
}
