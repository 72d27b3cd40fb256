import { parseExternalCode } from '../../menu/external-code';
import { ninefood } from '../../ninefood/access';
import type { Marketplace, MenuSource } from './listed-menu';

/** The prefix of 99Food's item ids in the setting `deleted_items`. It tells them apart from iFood's ids. */
export const NINEFOOD_ITEM = '99food ';

export const IFOOD: Marketplace = {
  name: 'iFood',
  platform: 'ifood',
  provider: 'ifood',
  priceColumn: 'ifoodPrice',
  sourceIdOf: ({ externalCode }) => parseExternalCode(externalCode).itemId,
  listsUngroupedExtras: true,
};

export const isMenuUploadedTo99Food = (): boolean => Boolean(ninefood.get()?.lastSyncAt);

export const NINEFOOD: Marketplace = {
  name: '99Food',
  platform: 'ninefood',
  provider: '99food',
  priceColumn: 'ninefoodPrice',
  sourceIdOf: ({ id }) => (isMenuUploadedTo99Food() ? String(id) : ''),
  matchedItemOf: (dish) => dish.ninefoodItem ?? NINEFOOD.sourceIdOf(dish),
  deletedItemKey: (item) => NINEFOOD_ITEM + item,
  listsUngroupedExtras: false,
};

export const othersThan = ({ platform }: MenuSource): Marketplace[] =>
  [IFOOD, NINEFOOD].filter((each) => each.platform !== platform);
