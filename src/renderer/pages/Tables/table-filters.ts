import type { TableSummary } from '@shared/channels/tables';

export const EVERYTHING = 'all';
export const UNFILTERED = { area: EVERYTHING, status: EVERYTHING };
export type Filters = typeof UNFILTERED;

export const filterTables = (tables: TableSummary[], { area, status }: Filters) =>
  tables.filter(
    (table) => (area === EVERYTHING || table.area === area) && (status === EVERYTHING || table.status === status),
  );

/** Summarises the tables' statuses, for example as "12 mesas • 8 livres • 3 ocupadas • 1 reservadas". */
export function describeTables(tables: TableSummary[]): string {
  const count = (status: TableSummary['status']) => tables.filter((table) => table.status === status).length;
  const reserved = count('reserved');
  const counts = [`${tables.length} mesas`, `${count('available')} livres`, `${count('occupied')} ocupadas`];
  return [...counts, ...(reserved > 0 ? [`${reserved} reservadas`] : [])].join(' • ');
}
