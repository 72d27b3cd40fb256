import { expect, test } from 'vitest';

import { useTableCallStore } from './table-call-store';

test('a table’s second call for a waiter replaces the first one, unless staff have already answered the first one', () => {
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
