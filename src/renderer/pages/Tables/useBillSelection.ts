import type { TableDetails } from '@shared/channels/tables';
import { useCallback, useState } from 'react';

import { type BillItemSelection, openItems, shareAmong } from './bill-selection';

/** What the next payment of a bill covers: everything that is unpaid, until staff select less. */
export function useBillSelection(table: TableDetails) {
  const [people, setPeople] = useState(1);
  const [{ items, readFrom }, setBill] = useState({ items: openItems(table.orders), readFrom: table });
  // When the table was loaded again after a payment or a return, the selection starts anew. It covers all that is still
  // unpaid or, if guests share the bill, the next guest's share of it.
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
    /** Selects one guest's part of a bill that several guests share equally. */
    share: (guestCount: number) => {
      setPeople(guestCount);
      setItems((all) => shareAmong(all, guestCount));
    },
    /** Call this when one guest has paid. `people` is then the number of guests who share the rest. */
    nextPerson: () => setPeople(Math.max(1, people - 1)),
  };
}
