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
 * Wraps a function that a screen calls to change 99Food's menu. The change waits while an older, queued change is being
 * sent, or else the older one could overwrite it.
 */
const inTurn =
  <Given extends unknown[]>(change: (...given: Given) => Promise<void>) =>
  (...given: Given): Promise<void> =>
    betweenExchanges('99food', () => change(...given));

export class NineFoodCatalogService {
  readonly downloadCatalogFromNinefood = downloadCatalogFromNinefood;
  readonly syncLocalToNinefood = syncLocalToNinefood;
  readonly markSyncPending = markSyncPending;

  // The next six functions are called by the menu queue. They need no `inTurn`, because the queue itself waits until no
  // other change is being sent.
  readonly matchMenuIfQueued = matchNinefoodMenuIfQueued;
  readonly uploadMenu = uploadMenu;
  readonly syncProduct = syncProduct;
  readonly syncGroup = syncGroup;
  readonly syncOption = syncOption;
  readonly syncCategory = syncCategory;

  readonly updateItem = inTurn(updateItem);
  readonly updateModifierGroup = inTurn(updateModifierGroup);
  readonly updateCategory = inTurn(updateCategory);
  readonly updateCategoryStatus = inTurn(updateCategoryStatus);
  readonly updateItemStatusQuick = inTurn(updateItemStatusQuick);

  readonly prices = priceAdjustments(NINEFOOD, () => {});
}
