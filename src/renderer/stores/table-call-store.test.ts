import { expect, test } from 'vitest';

import { useTableCallStore } from './table-call-store';

test('a table’s new call for a waiter replaces its unanswered one, while answered calls stay in the list', () => {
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
