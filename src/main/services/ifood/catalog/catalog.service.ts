/*
 * Gathers the menu functions of five modules in one object, so that callers need only this class.
 * The work and its rules, such as what is sent and when, stay in those modules.
 */
import { syncCategory } from './categories';
import { adjustCategoryPrices, adjustProductsPrices, adjustProductsStatus, updateCategoryStatus } from './changes';
import { autoMatchCatalog, downloadCatalogFromIfood, matchIfoodMenuIfQueued } from './download';
import { syncChange, syncProduct, takeOffSale } from './publishing';
import { syncLocalToIfood } from './upload';

/** Reads and changes the store's menu at iFood. It has no state, so there may be several instances. */
export class IFoodCatalogService {
  readonly downloadCatalogFromIfood = downloadCatalogFromIfood;
  readonly autoMatchCatalog = autoMatchCatalog;
  readonly matchMenuIfQueued = matchIfoodMenuIfQueued;
  readonly syncLocalToIfood = syncLocalToIfood;

  readonly syncProduct = syncProduct;
  readonly syncChange = syncChange;
  readonly syncCategory = syncCategory;

  /**
   * Expects the dish's stored external code instead of its id, because it only acts on a dish that
   * has already been deleted in ZarnFood.
   */
  readonly takeOffSale = takeOffSale;

  readonly updateCategoryStatus = updateCategoryStatus;
  readonly adjustProductsStatus = adjustProductsStatus;
  readonly adjustCategoryPrices = adjustCategoryPrices;
  readonly adjustProductsPrices = adjustProductsPrices;
}
