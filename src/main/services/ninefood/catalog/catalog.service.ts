/*
 * Bundles the functions that download, upload and change the menu at 99Food into one object, which
 * adds no menu logic of its own. The five `update…` fields go through `afterOngoingChange`; the
 * sync, upload and download fields are the imported functions themselves.
 */
import { betweenExchanges } from '../../marketplaces/catalogue/exchange';
import { NINEFOOD } from '../../marketplaces/catalogue/marketplaces';
import { priceAdjustments } from '../../marketplaces/catalogue/prices';
import { downloadCatalogFromNinefood } from './download';
import { matchNinefoodMenuIfQueued } from './queued-match';
import {
  syncCategory,
  syncGroup,
  syncOption,
  syncProduct,
  updateCategory,
  updateCategoryStatus,
  updateItem,
  updateItemStatusQuick,
  updateModifierGroup,
} from './updates';
import { markSyncPending, syncLocalToNinefood, uploadMenu } from './upload';

/**
 * Returns a function with the same parameters that hands the change to `betweenExchanges` instead
 * of starting it directly. If a price becomes 41 while a menu with 40 is being uploaded, the 41 is
 * sent after that upload, so the older menu can't overwrite it.
 */
const afterOngoingChange =
  <Given extends unknown[]>(change: (...given: Given) => Promise<void>) =>
  (...given: Given): Promise<void> =>
    betweenExchanges('99food', () => change(...given));

export class NineFoodCatalogService {
  readonly downloadCatalogFromNinefood = downloadCatalogFromNinefood;
  readonly syncLocalToNinefood = syncLocalToNinefood;
  readonly markSyncPending = markSyncPending;

  readonly matchMenuIfQueued = matchNinefoodMenuIfQueued;
  readonly uploadMenu = uploadMenu;
  readonly syncProduct = syncProduct;
  readonly syncGroup = syncGroup;
  readonly syncOption = syncOption;
  readonly syncCategory = syncCategory;

  readonly updateItem = afterOngoingChange(updateItem);
  readonly updateModifierGroup = afterOngoingChange(updateModifierGroup);
  readonly updateCategory = afterOngoingChange(updateCategory);
  readonly updateCategoryStatus = afterOngoingChange(updateCategoryStatus);
  readonly updateItemStatusQuick = afterOngoingChange(updateItemStatusQuick);

  readonly prices = priceAdjustments(NINEFOOD, () => {});
}
