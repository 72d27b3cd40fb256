/*
 * Checks with fixed inputs which fields a product save sends, and how a nested form error becomes
 * a dotted path.
 */
import { expect, test } from 'vitest';

import { changesOfProduct, firstError, toFormValues } from './product-form';

test('saving a product sends only the fields that staff have typed, not the cost that was calculated from its recipe', () => {
  const opened = toFormValues(undefined, 1);
  const saved = changesOfProduct(opened, { ...opened, name: 'Pizza', costPrice: 4 }, { costPrice: false });
  expect(saved).toEqual({ name: 'Pizza' });
});

test('firstError returns the path and the message of a form’s first validation error', () => {
  const name = { type: 'too_small', message: 'Nome obrigatório' };
  // The undefined entries stand for list rows without errors. They are skipped but still count, so
  // the path has index 1 twice.
  expect(firstError({ extraGroups: [undefined, { items: [undefined, { name }] }] })).toEqual({
    path: 'extraGroups.1.items.1.name',
    message: 'Nome obrigatório',
  });
});
