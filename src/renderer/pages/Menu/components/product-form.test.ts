import { expect, test } from 'vitest';

import { changesOfProduct, firstError, toFormValues } from './product-form';

test('what changes while a product is open is not undone by its save, nor is the cost that its recipe brought', () => {
  const opened = toFormValues(undefined, 1);
  const saved = changesOfProduct(opened, { ...opened, name: 'Pizza', costPrice: 4 }, { costPrice: false });
  expect(saved).toEqual({ name: 'Pizza' });
});

test('the first mistake is found wherever it is', () => {
  const name = { type: 'too_small', message: 'Nome obrigatório' };
  expect(firstError({ extraGroups: [undefined, { items: [undefined, { name }] }] })).toEqual({
    path: 'extraGroups.1.items.1.name',
    message: 'Nome obrigatório',
  });
});
