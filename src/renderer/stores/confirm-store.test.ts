import { expect, test } from 'vitest';

import { useConfirmStore } from './confirm-store';

test('opening a second confirmation dialog answers the first one with "no"', async () => {
  const { confirm, handleConfirm } = useConfirmStore.getState();
  const first = confirm({ title: 'Excluir produto?' });
  const second = confirm({ title: 'Excluir categoria?' });
  handleConfirm();
  expect(await Promise.all([first, second])).toEqual([false, true]);
  expect(useConfirmStore.getState().isOpen).toBe(false);
});
