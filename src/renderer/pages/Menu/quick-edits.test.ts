/*
 * Tests the store of unsaved menu edits through its own actions: what remains after a save or a
 * dialog, and how a dragged order is applied to rows.
 */
import { beforeEach, expect, test } from 'vitest';

import { hasEdits, inOrder, useQuickEditStore } from './quick-edits';

const edits = useQuickEditStore.getState;
// The store is shared by the tests in this file, so each must start without edits.
beforeEach(() => edits().discard());

test('changes that staff make to the menu during a save are kept for the next save', () => {
  edits().setProductField(1, 'name', 'Pizza');
  edits().setProductField(1, 'price', 40);
  edits().setProductField(2, 'available', false);
  edits().moveProducts(7, [2, 1]);
  edits().moveProducts(8, [5, 4]);
  edits().moveCategories([8, 7]);
  // The store replaces its maps instead of changing them, so this snapshot stays as it was during
  // the edits below.
  const sent = edits();

  edits().setProductField(1, 'price', 45);
  edits().setProductField(3, 'ifoodPrice', null);
  edits().moveProducts(8, [4, 5]);
  edits().forgetSaved(sent);

  expect([...edits().pendingChanges]).toEqual([
    [1, { price: 45 }],
    [3, { ifoodPrice: null }],
  ]);
  expect([...edits().productOrders]).toEqual([[8, [4, 5]]]);
  expect(edits().categoryOrder).toBeNull();

  edits().forgetSaved(edits());
  expect(hasEdits(edits())).toBe(false);
});

test('saving a product’s price in its dialog discards the unsaved price in the product list', () => {
  edits().editProducts([
    [1, { price: 40, available: false }],
    [2, { price: 30 }],
  ]);
  edits().dropFields(1, { name: 'Pizza', price: 42 });
  expect([...edits().pendingChanges]).toEqual([
    [1, { available: false }],
    [2, { price: 30 }],
  ]);
});

test('products that staff have dragged keep their places after a reload, and new products go to the end of the list', () => {
  // Product 9 isn't in the order, so it gets place 3, the order's length, behind places 0 to 2.
  const rows = [{ id: 1 }, { id: 9 }, { id: 2 }, { id: 3 }];
  expect(inOrder(rows, [3, 1, 2]).map(({ id }) => id)).toEqual([3, 1, 2, 9]);
});
