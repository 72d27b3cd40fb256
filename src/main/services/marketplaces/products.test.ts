import { db } from '@main/db';
import { categories, products } from '@shared/db/schema';
import { freshDatabase } from '@tests/support/database';
import { beforeAll, expect, test } from 'vitest';

import { findProductId, type SoldItem } from './products';

const ITEM = '123e4567-e89b-12d3-a456-426614174000';

beforeAll(async () => {
  await freshDatabase();
  db.insert(categories).values({ id: 1, name: 'Cardápio' }).run();
  const menu = [
    { id: 5, name: 'Pizza', externalCode: `${ITEM}:17:` },
    { id: 17, name: 'Esfiha', externalCode: '10%' },
    { id: 18, name: 'Suco', externalCode: 'X-1' },
    { id: 19, name: 'Açaí', ninefoodItem: '18' },
    { id: 20, name: 'Queijo', externalCode: '789', productType: 'ingredient' },
    { id: 21, name: 'Pastel', externalCode: '19' },
    { id: 22, name: 'Coxinha', externalCode: '18' },
    { id: 23, name: 'Guaraná lata' },
  ] as const;
  db.insert(products)
    .values(menu.map((product) => ({ categoryId: 1, price: 1, ...product })))
    .run();
});

test.each<[Partial<SoldItem>, number | null, string]>([
  [{ code: '17' }, 5, 'the code that ties a product to its item, before another one that has this number now'],
  [{ productId: '17' }, 17, 'our own number, where nothing else was ever given'],
  [{ productId: '18', ninefoodItem: '18', name: 'Suco' }, 19, 'what the store’s own menu lists it as'],
  [{ productId: '17', name: 'suco' }, 18, 'unless another one has the very name'],
  [{ code: '19', name: 'Açaí grande' }, 19, 'a number, before a code that somebody typed'],
  [{ code: '23', name: 'Suco' }, 18, 'which may be a former till’s: the very name says more'],
  [{ code: '23', name: 'Calabresa' }, null, 'and so does one that has nothing of it'],
  [{ code: 'X-1' }, 18, 'a typed code'],
  [{ code: 'X-1', name: 'Açaí' }, 19, 'which two may have there: the second has none here'],
  [{ code: '18' }, 22, 'also one that is the number of a product with a code of its own'],
  [{ code: ITEM.toUpperCase() }, 5, 'the item itself'],
  [{ code: '1_%' }, null, 'no pattern'],
  [{ code: '17.0' }, null, 'nothing but digits is a number'],
  [{ code: '789' }, null, 'no ingredient, by its supplier’s code'],
  [{ code: '20' }, null, 'nor by its number'],
  [{ code: '5' }, null, 'a tied product only by its tie'],
  [{ code: '99', name: ' AÇAÍ ' }, 19, 'the name, when no code fits'],
])('%j is product %s: %s', (item, id) => {
  expect(findProductId({ name: 'Outra coisa', ...item })).toBe(id);
});
