import { expect, test } from 'vitest';

import { firstError, toFormValues, withoutUntouched } from './product-form';

test('sales made while a product is open are not undone by its save', () => {
  const values = { ...toFormValues(undefined, 1), name: 'Pizza', stockQuantity: 9, available: false, costPrice: 4 };
  const saved = withoutUntouched(values, { available: true });
  expect(saved).toMatchObject({ name: 'Pizza', available: false });
  expect(saved).not.toHaveProperty('stockQuantity');
  expect(saved).not.toHaveProperty('costPrice');
});

test('the first mistake is found wherever it is', () => {
  const name = { type: 'too_small', message: 'Nome obrigatório' };
  expect(firstError({ extraGroups: [undefined, { items: [undefined, { name }] }] })).toEqual({
    path: 'extraGroups.1.items.1.name',
    message: 'Nome obrigatório',
  });
});
