import type { InventoryProduct } from '@shared/channels/stock';
import { expect, test } from 'vitest';

import { filterInventory, type InventoryFilters } from './inventory-filters';

const product = (name: string, fields: Partial<InventoryProduct>) =>
  ({ name, productType: 'ingredient', stockQuantity: 5, minStockThreshold: 0, ...fields }) as InventoryProduct;

const PRODUCTS = [
  product('Pão', { productType: 'both', externalCode: 'PX7' }),
  product('Cola', { productType: 'finished' }),
  product('Sal', { stockQuantity: 0 }),
  product('Óleo', { stockQuantity: 2, minStockThreshold: 2 }),
  product('Alho', { stockQuantity: -1 }),
  product('Pizza', { productType: 'finished', stockQuantity: 0, isMadeToOrder: true }),
];

test.each<[Partial<InventoryFilters>, string[]]>([
  [{}, ['Pão', 'Sal', 'Óleo', 'Alho']], // "Pão" is sold and is an ingredient, too: it counts as an ingredient
  [{ part: 'finished' }, ['Cola', 'Pizza']],
  [{ part: 'finished', level: 'empty' }, []],
  [{ search: 'px7' }, ['Pão']],
  [{ search: 'oleo' }, ['Óleo']],
  [{ level: 'ok' }, ['Pão']],
  [{ level: 'low' }, ['Óleo']],
  [{ level: 'empty' }, ['Sal']],
  [{ level: 'negative' }, ['Alho']],
])('the inventory with the filters %j lists %j', (filters, names) => {
  const all: InventoryFilters = { part: 'ingredients', search: '', categoryId: null, level: null };
  expect(filterInventory(PRODUCTS, { ...all, ...filters }).map(({ name }) => name)).toEqual(names);
});
