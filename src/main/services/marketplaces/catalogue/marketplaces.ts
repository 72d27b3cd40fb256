import { parseExternalCode } from '../../menu/external-code';
import { ninefood } from '../../ninefood/access';
import type { Marketplace, MenuSource } from './listed-menu';

export const IFOOD: Marketplace = {
  name: 'iFood',
  platform: 'ifood',
  provider: 'ifood',
  priceColumn: 'ifoodPrice',
  tieOf: ({ externalCode }) => parseExternalCode(externalCode).itemId,
  knowsExtras: true,
};

export const NINEFOOD: Marketplace = {
  name: '99Food',
  platform: 'ninefood',
  provider: '99food',
  priceColumn: 'ninefoodPrice',
  // Until our menu is there, the numbers there may be anybody's.
  tieOf: ({ id }) => (ninefood.get()?.lastSyncAt ? String(id) : ''),
  itemOf: (dish) => dish.ninefoodItem ?? NINEFOOD.tieOf(dish),
  // Two stores may number their dishes alike.
  keyOf: (item) => `${ninefood.get()?.merchantId} ${item}`,
  knowsExtras: false,
};

export const othersThan = ({ platform }: MenuSource): Marketplace[] =>
  [IFOOD, NINEFOOD].filter((each) => each.platform !== platform);
