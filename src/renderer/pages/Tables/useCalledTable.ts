import { useTableCallStore } from '@renderer/stores/table-call-store';
import type { TableSummary } from '@shared/channels/tables';
import { useEffect } from 'react';
import { useSearchParams } from 'react-router';

/** Opens table 7 if the address is "/tables?table=7". The notice about a guest's call leads to such an address. */
export function useCalledTable(tables: TableSummary[], open: (table: TableSummary) => void): void {
  const [query, setQuery] = useSearchParams();
  const called = query.get('table');

  useEffect(() => {
    const table = called === null ? undefined : findTable(tables, called);
    if (!table || called === null) return;
    open(table);
    useTableCallStore.getState().acknowledgeByTable(called);
    setQuery({}, { replace: true });
  }, [tables, called, open, setQuery]);
}

const findTable = (tables: TableSummary[], called: string): TableSummary | undefined =>
  tables.find(({ number }) => String(number) === called) ?? tables.find(({ id }) => String(id) === called);
