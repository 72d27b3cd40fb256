import { betweenExchanges } from '../../marketplaces/catalogue/exchange';
import { NINEFOOD } from '../../marketplaces/catalogue/marketplaces';
import { priceAdjustments } from '../../marketplaces/catalogue/prices';
import { downloadCatalogFromNinefood } from './download';
import { recogniseNinefoodMenu } from './first-look';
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
import { noteMenuIsAhead, syncLocalToNinefood, uploadMenu } from './upload';

/** Nothing older may arrive after what the queue sends. */
const inTurn =
  <Given extends unknown[]>(change: (...given: Given) => Promise<void>) =>
  (...given: Given): Promise<void> =>
    betweenExchanges('99food', () => change(...given));

/** The menu at 99Food. All instances are the same one. */
export class NineFoodCatalogService {
  readonly downloadCatalogFromNinefood = downloadCatalogFromNinefood;
  readonly syncLocalToNinefood = syncLocalToNinefood;
  readonly noteMenuIsAhead = noteMenuIsAhead;

  /** For the queue, which has its own way to tell people, and takes its turn itself. */
  readonly matchMenuIfQueued = recogniseNinefoodMenu;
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
