/*
 * Sends menu requests through the dispatcher, as code inside the back end does, and checks how
 * each kind of failure reaches the sender.
 */
import { freshDatabase } from '@tests/support/database';
import { expect, test } from 'vitest';

import { ipcDispatcher } from './dispatcher';
import { registerIFoodHandlers } from './ifood.handlers';
import { registerMenuHandlers } from './menu.handlers';

test('creating an invalid dish throws an error, but other failed menu requests return `success: false`', async () => {
  await freshDatabase();
  registerMenuHandlers();
  // Needed because one of the requests below goes to an iFood channel.
  registerIFoodHandlers();
  const ask = (channel: string, ...args: unknown[]) => ipcDispatcher.dispatch(channel, ...args);

  // Creating a product runs without `attempt`, so the negative price rejects the request. The same
  // price in a batch update becomes an answer.
  await expect(ask('menu:createProduct', { categoryId: 9, name: 'X', price: -1 })).rejects.toThrow('Preço');
  expect(await ask('menu:batchQuickUpdate', [{ id: 1, price: -1 }])).toMatchObject({ success: false });
  // `{}` is valid JSON but not a catalog. The service's own message is returned, not the general
  // text given to `attempt`.
  expect(await ask('menu:importCatalog', '{}')).toEqual({
    success: false,
    error: 'Falha na importação: formato inválido',
  });
  // Without the new status, the request must fail: a missing value must not switch the category on or off.
  expect(await ask('ifood:updateCategoryStatus', { categoryId: 1 })).toMatchObject({ success: false });
  expect(await ask('menu:generateProductImage', { name: 'Pudim' })).toMatchObject({
    success: false,
    error: expect.stringMatching(/^Serviço de IA não autenticado\./),
  });
  // Updating an unknown product gives null, and deleting an unknown group still succeeds.
  expect(await ask('menu:updateProduct', { id: 9, name: 'X' })).toBeNull();
  expect(await ask('menu:deleteExtraGroup', 9)).toEqual({ success: true });
});
