import { useTableCallStore } from '@renderer/stores/table-call-store';
import type { TableSummary } from '@shared/channels/tables';
import { useEffect } from 'react';
import { useSearchParams } from 'react-router';

/** Follows "/tables?table=7" as soon as there is such a table: somebody there has called. */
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

/** Guests know their table by its number. Older links hold the id that it is stored under. */
const findTable = (tables: TableSummary[], called: string): TableSummary | undefined =>
  tables.find(({ number }) => String(number) === called) ?? tables.find(({ id }) => String(id) === called);
