import { expect, test } from 'vitest';

import { useTableCallStore } from './table-call-store';

test('a guest who asks again has one open call of each kind; what was answered stays answered', () => {
  const { addCall, acknowledgeByTable } = useTableCallStore.getState();
  const calls = () =>
    useTableCallStore.getState().calls.map(({ type, reason, acknowledged }) => [type, reason, acknowledged]);

  addCall({ tableNumber: '5', type: 'WAITER', reason: 'Talheres' });
  addCall({ tableNumber: '5', type: 'BILL' });
  addCall({ tableNumber: 5, type: 'WAITER', reason: 'Guardanapos' });
  expect(calls()).toEqual([
    ['WAITER', 'Guardanapos', false],
    ['BILL', undefined, false],
  ]);

  acknowledgeByTable(5);
  addCall({ tableNumber: 5, type: 'WAITER', reason: 'Água' });
  expect(calls()).toEqual([
    ['WAITER', 'Água', false],
    ['WAITER', 'Guardanapos', true],
    ['BILL', undefined, true],
  ]);
});
