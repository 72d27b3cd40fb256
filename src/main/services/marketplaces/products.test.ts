/*
 * Checks how `findProductId` picks a product for an ordered item. One small menu is stored before
 * the first case, and the cases share it because the function only reads the database. Its ids and
 * codes overlap, so several cases have more than one candidate and pass only if the ways of
 * matching are tried in the right order.
 */
import { db } from '@main/db';
import { categories, products } from '@shared/db/schema';
import { freshDatabase } from '@tests/support/database';
import { beforeAll, expect, test } from 'vitest';

import { findProductId, type SoldItem } from './products';

const ITEM = '123e4567-e89b-12d3-a456-426614174000';

beforeAll(async () => {
  await freshDatabase();
  db.insert(categories).values({ id: 1, name: 'Cardápio' }).run();
  // The number 18 is Suco's id, Açaí's item at 99Food and Coxinha's code. Likewise, 19 is Açaí's
  // id and Pastel's code, and 17 is Esfiha's id and the middle part of Pizza's code.
  const menu = [
    { id: 5, name: 'Pizza', externalCode: `${ITEM}:17:` },
    { id: 17, name: 'Esfiha' },
    { id: 18, name: 'Suco', externalCode: 'X-1' },
    { id: 19, name: 'Açaí', ninefoodItem: '18' },
    { id: 20, name: 'Queijo', externalCode: '789', productType: 'ingredient' },
    { id: 21, name: 'Pastel', externalCode: '19' },
    { id: 22, name: 'Coxinha', externalCode: '18' },
    { id: 23, name: 'Guaraná lata' },
    { id: 24, name: 'Quibe', externalCode: '10%' },
  ] as const;
  db.insert(products)
    .values(menu.map((product) => ({ categoryId: 1, price: 1, ...product })))
    .run();
});

test.each<[string, Partial<SoldItem>, number | null]>([
  ['the code of a product’s iFood item counts before another product’s id', { code: '17', name: 'Esfiha grande' }, 5],
  ['by our own id', { productId: '17' }, 17],
  ['99Food’s id for the item counts before our own id', { productId: '18', ninefoodItem: '18', name: 'Suco' }, 19],
  ['a product with exactly this name counts before our own id', { productId: '17', name: 'suco' }, 18],
  [
    'a product’s id counts before the same code of another product, if the names are alike',
    { code: '19', name: 'Açaí grande' },
    19,
  ],
  ['exactly the same name counts before an id', { code: '23', name: 'Suco' }, 18],
  ['an id doesn’t count if the names have no word in common', { code: '23', name: 'Calabresa' }, null],
  ['by a code that staff typed', { code: 'X-1' }, 18],
  ['if two products have this code at the marketplace, the name decides', { code: 'X-1', name: 'Açaí' }, 19],
  [
    'the code of a product’s iFood item counts before the name of a product without one',
    { code: '17', name: 'Açaí' },
    5,
  ],
  ['a typed code counts before the id of a product that has its own code', { code: '18' }, 22],
  ['by iFood’s id for the item, in capitals or not', { code: ITEM.toUpperCase() }, 5],
  ['a code isn’t used as a search pattern', { code: '1_%' }, null],
  ['only digits count as an id', { code: '17.0' }, null],
  ['an ingredient isn’t found by its supplier’s code', { code: '789' }, null],
  ['an ingredient isn’t found by its id', { code: '20' }, null],
  ['a product with an iFood item isn’t found by its id', { code: '5' }, null],
  ['by the name if no code fits', { code: '99', name: ' AÇAÍ ' }, 19],
])('an item ordered at a marketplace is matched with a product by id, code or name: %s', (_rule, item, id) => {
  // The default name equals no product's name and shares no word of four letters with one. A case
  // without a name is therefore decided by its ids and code alone.
  expect(findProductId({ name: 'Outra coisa', ...item })).toBe(id);
});
