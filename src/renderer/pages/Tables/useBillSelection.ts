import type { TableDetails } from '@shared/channels/tables';
import { useCallback, useState } from 'react';

import { type BillItemSelection, openItems, shareAmong } from './bill-selection';

/** The unpaid items of a bill, and how much of each the next payment covers. At first, everything is selected. */
export function useBillSelection(table: TableDetails) {
  /** How many guests must still pay. */
  const [people, setPeople] = useState(1);
  const [{ items, readFrom }, setBill] = useState({ items: openItems(table.orders), readFrom: table });
  // `table` was loaded again, for example after a payment. Select the next guest's share of the unpaid items.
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
    /** Call this when one guest has paid, so that the rest of the bill is divided among the others. */
    nextPerson: () => setPeople(Math.max(1, people - 1)),
  };
}
