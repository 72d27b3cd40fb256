import { syncCategory } from './categories';
import { adjustCategoryPrices, adjustProductsPrices, adjustProductsStatus, updateCategoryStatus } from './changes';
import { autoMatchCatalog, downloadCatalogFromIfood } from './download';
import { publishProduct, syncProduct, takeOffSale } from './publishing';
import { syncLocalToIfood } from './upload';

/** The menu at iFood. It keeps nothing between calls: any instance does. */
export class IFoodCatalogService {
  readonly downloadCatalogFromIfood = downloadCatalogFromIfood;
  readonly autoMatchCatalog = autoMatchCatalog;
  readonly syncLocalToIfood = syncLocalToIfood;

  readonly publishProduct = publishProduct;
  readonly syncProduct = syncProduct;
  readonly syncCategory = syncCategory;

  readonly updateCategoryStatus = updateCategoryStatus;
  readonly adjustProductsStatus = adjustProductsStatus;
  readonly adjustCategoryPrices = adjustCategoryPrices;
  readonly adjustProductsPrices = adjustProductsPrices;
  readonly takeOffSale = takeOffSale;
}
