import { NINEFOOD } from '../../marketplaces/catalogue/marketplaces';
import { priceAdjustments } from '../../marketplaces/catalogue/prices';
import { downloadCatalogFromNinefood, recogniseNinefoodMenu } from './download';
import {
  syncCategory,
  syncGroup,
  syncOption,
  syncProduct,
  takeOffSale,
  updateCategory,
  updateCategoryStatus,
  updateItem,
  updateItemStatusQuick,
  updateModifierGroup,
} from './updates';
import { noteMenuIsAhead, syncLocalToNinefood, uploadMenu } from './upload';

/** The menu at 99Food. All instances are the same one. */
export class NineFoodCatalogService {
  readonly downloadCatalogFromNinefood = downloadCatalogFromNinefood;
  readonly takeFirstLook = recogniseNinefoodMenu;
  readonly syncLocalToNinefood = syncLocalToNinefood;
  /** The same for the queue, which has its own way to tell people. */
  readonly uploadMenu = uploadMenu;
  readonly noteMenuIsAhead = noteMenuIsAhead;

  readonly syncProduct = syncProduct;
  readonly syncGroup = syncGroup;
  readonly syncOption = syncOption;
  readonly syncCategory = syncCategory;
  readonly takeOffSale = takeOffSale;

  readonly updateItem = updateItem;
  readonly updateModifierGroup = updateModifierGroup;
  readonly updateCategory = updateCategory;
  readonly updateCategoryStatus = updateCategoryStatus;
  readonly updateItemStatusQuick = updateItemStatusQuick;

  readonly prices = priceAdjustments(NINEFOOD, () => {});
}
