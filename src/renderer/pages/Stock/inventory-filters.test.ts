/*
 * Checks the inventory filter against a small fixed stock, one filter setting per case. Each case
 * lays its settings over neutral filters and compares the names that remain, including their
 * order.
 */
import type { InventoryProduct } from '@shared/channels/stock';
import { expect, test } from 'vitest';

import { filterInventory, type InventoryFilters } from './inventory-filters';

/**
 * By default an ingredient with 5 in stock and a minimum of 0, so each entry below states only
 * what sets it apart. The cast allows the other fields to be absent.
 */
const product = (name: string, fields: Partial<InventoryProduct>) =>
  ({ name, productType: 'ingredient', stockQuantity: 5, minStockThreshold: 0, ...fields }) as InventoryProduct;

/**
 * The four ingredients cover one stock level each: Pão is ok, Óleo low at exactly its minimum, Sal
 * empty and Alho negative.
 */
const PRODUCTS = [
  product('Pão', { productType: 'both', externalCode: 'PX7' }),
  product('Cola', { productType: 'finished' }),
  product('Sal', { stockQuantity: 0 }),
  product('Óleo', { stockQuantity: 2, minStockThreshold: 2 }),
  product('Alho', { stockQuantity: -1 }),
  product('Pizza', { productType: 'finished', stockQuantity: 0, isMadeToOrder: true }),
];

test.each<[Partial<InventoryFilters>, string, string[]]>([
  [{}, 'all ingredients, including those that are also sold', ['Pão', 'Sal', 'Óleo', 'Alho']],
  [{ part: 'finished' }, 'the products that are only sold', ['Cola', 'Pizza']],
  [{ part: 'finished', level: 'empty' }, 'no dishes that are made to order', []],
  [{ search: 'px7' }, 'the ingredient with this code', ['Pão']],
  [{ search: 'oleo' }, 'the ingredient "Óleo"', ['Óleo']],
  [{ level: 'ok' }, 'the ingredients above their minimum stock', ['Pão']],
  [{ level: 'low' }, 'the ingredients that have fallen to their minimum stock', ['Óleo']],
  [{ level: 'empty' }, 'the ingredients with a stock of 0', ['Sal']],
  [{ level: 'negative' }, 'the ingredients with a stock below 0', ['Alho']],
])('filtering the inventory by %j shows %s', (filters, _, names) => {
  const all: InventoryFilters = { part: 'ingredients', search: '', categoryId: null, level: null };
  expect(filterInventory(PRODUCTS, { ...all, ...filters }).map(({ name }) => name)).toEqual(names);
});
