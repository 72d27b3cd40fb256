import { cn } from '@renderer/lib/cn';
import type { ComponentPropsWithRef, KeyboardEvent, ReactNode } from 'react';

export interface Column<Row> {
  key: string;
  header: ReactNode;
  cell: (row: Row) => ReactNode;
  /** Use `right` for numbers and money, so that their digits line up. */
  align?: 'left' | 'center' | 'right';
  /** Classes for the column's cells, such as a width, or "max-md:hidden" for a column that phones don't show. */
  className?: string;
}

export interface TableProps<Row> {
  columns: readonly Column<Row>[];
  rows: readonly Row[];
  rowKey: (row: Row) => string | number;
  /** The table's name for screen readers, such as "Clientes". */
  label: string;
  onRowClick?: (row: Row) => void;
  /** Replaces the whole table when there are no rows: usually an EmptyState. */
  empty?: ReactNode;
  /** Only for layout. With a fixed height, the rows scroll and the head stays in view. */
  className?: string;
}

const ALIGN = { left: 'text-left', center: 'text-center', right: 'text-right whitespace-nowrap' };

/** A simple table of `rows`. If rows can be dragged or edited, build it from TableFrame, TableHead and TableRow. */
export function Table<Row>({ columns, rows, rowKey, label, onRowClick, empty, className }: TableProps<Row>) {
  if (rows.length === 0 && empty) return empty;
  return (
    <TableFrame label={label} className={className}>
      <TableHead>
        {columns.map((column) => (
          <HeadCell key={column.key} align={column.align} className={column.className}>
            {column.header}
          </HeadCell>
        ))}
      </TableHead>
      <tbody>
        {rows.map((row) => (
          <TableRow key={rowKey(row)} onOpen={onRowClick && (() => onRowClick(row))}>
            {columns.map((column) => (
              <Cell key={column.key} align={column.align} className={column.className}>
                {column.cell(row)}
              </Cell>
            ))}
          </TableRow>
        ))}
      </tbody>
    </TableFrame>
  );
}

/** A scrolling frame with a `<table>` in it. Its children are a TableHead and a `<tbody>` of TableRows. */
export function TableFrame({ label, className, children }: { label: string; className?: string; children: ReactNode }) {
  return (
    <section
      aria-label={label}
      // The frame must be focusable, so that the arrow keys can scroll it.
      // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex
      tabIndex={0}
      // `relative` keeps the rows' hidden texts for screen readers inside the frame. Otherwise, they would make the
      // whole page taller.
      className={cn('relative overflow-auto rounded-lg border border-line bg-surface', className)}
    >
      <table className="w-full border-separate border-spacing-0 text-base">{children}</table>
    </section>
  );
}

export function TableHead({ children }: { children: ReactNode }) {
  return (
    <thead className="sticky top-0 z-10">
      <tr>{children}</tr>
    </thead>
  );
}

interface CellProps extends Omit<ComponentPropsWithRef<'td'>, 'align'> {
  align?: Column<unknown>['align'];
}

export function HeadCell({ align = 'left', className, ...rest }: CellProps) {
  return (
    <th
      scope="col"
      {...rest}
      className={cn(
        'h-11 border-b border-line bg-sunken px-3 sm:px-4 text-sm font-semibold whitespace-nowrap text-muted',
        ALIGN[align],
        className,
      )}
    />
  );
}

interface TableRowProps extends ComponentPropsWithRef<'tr'> {
  /** Called when the row is clicked, or when Enter is pressed while the row has the focus. */
  onOpen?: () => void;
}

export function TableRow({ onOpen, className, ...rest }: TableRowProps) {
  const target = onOpen && {
    tabIndex: 0,
    onClick: onOpen,
    onKeyDown: (event: KeyboardEvent) => {
      if (event.key === 'Enter' && event.target === event.currentTarget) onOpen();
    },
  };
  return (
    <tr
      {...target}
      {...rest}
      className={cn(
        'group *:border-b *:border-line last:*:border-b-0',
        onOpen && 'cursor-pointer hover:bg-sunken focus-visible:-outline-offset-3',
        className,
      )}
    />
  );
}

export function Cell({ align = 'left', className, ...rest }: CellProps) {
  return <td {...rest} className={cn('h-14 px-3 py-2 sm:px-4', ALIGN[align], className)} />;
}
