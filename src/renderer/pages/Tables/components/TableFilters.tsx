/*
 * Renders the two drop-downs that narrow the tables by area and by status. It holds no state: each
 * choice is reported as a complete new filter object in which the other filter is kept.
 */
import { Select } from '@renderer/ui';
import type { TableSummary } from '@shared/channels/tables';

import { EVERYTHING, type Filters } from '../table-filters';
import { TABLE_STATUS_LABELS } from '../table-status';

interface TableFiltersProps {
  tables: TableSummary[];
  filters: Filters;
  onChange: (filters: Filters) => void;
}

/**
 * Built once when the module loads, because the labels don't depend on props.
 */
const STATUS_OPTIONS = [
  { value: EVERYTHING, label: 'Todos os status' },
  ...Object.entries(TABLE_STATUS_LABELS).map(([value, label]) => ({ value, label })),
];

export function TableFilters({ tables, filters, onChange }: TableFiltersProps) {
  // The `Set` drops duplicates and keeps the order of first appearance: tables in areas A, B, A
  // give the options A, B.
  const areas = [...new Set(tables.map(({ area }) => area))];
  return (
    <>
      <Select
        aria-label="Área"
        options={[
          { value: EVERYTHING, label: 'Todas as áreas' },
          ...areas.map((area) => ({ value: area, label: area })),
        ]}
        value={filters.area}
        onChange={(area) => onChange({ ...filters, area })}
        className="w-48 max-sm:w-[calc(50%-0.125rem)]"
      />
      <Select
        aria-label="Status"
        options={STATUS_OPTIONS}
        value={filters.status}
        onChange={(status) => onChange({ ...filters, status })}
        className="w-48 max-sm:w-[calc(50%-0.125rem)]"
      />
    </>
  );
}
