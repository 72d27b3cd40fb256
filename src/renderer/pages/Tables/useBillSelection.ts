import type { TableDetails } from '@shared/channels/tables';
import { useCallback, useState } from 'react';

import { type BillItemSelection, openItems, shareAmong } from './bill-selection';

/** What of a bill is being paid: all that is open, until somebody chooses less. */
export function useBillSelection(table: TableDetails) {
  const [people, setPeople] = useState(1);
  const [{ items, readFrom }, setBill] = useState({ items: openItems(table.orders), readFrom: table });
  // Read again after a payment or a return: what is still open is chosen anew.
  if (readFrom !== table) setBill({ items: shareAmong(openItems(table.orders), people), readFrom: table });

  const setItems = useCallback(
    (change: (items: BillItemSelection[]) => BillItemSelection[]) =>
      setBill((bill) => ({ ...bill, items: change(bill.items) })),
    [],
  );

  return {
    items,
    people,
    changeItem: useCallback(
      (changed: BillItemSelection) => setItems((all) => all.map((item) => (item.id === changed.id ? changed : item))),
      [setItems],
    ),
    selectAll: (selected: boolean) => setItems((all) => all.map((item) => ({ ...item, selected }))),
    /** Everything is shared equally, and this one of them pays. */
    share: (among: number) => {
      setPeople(among);
      setItems((all) => shareAmong(all, among));
    },
    /** One of them has paid: the others share what is left. */
    nextPerson: () => setPeople(Math.max(1, people - 1)),
  };
}
