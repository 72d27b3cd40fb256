import { cn } from '@renderer/lib/cn';
import type { ComponentPropsWithRef, KeyboardEvent, ReactNode } from 'react';

export interface Column<Row> {
  /** Tells the columns apart. */
  key: string;
  header: ReactNode;
  cell: (row: Row) => ReactNode;
  /** Numbers and money stand at the right, so that their digits line up. */
  align?: 'left' | 'center' | 'right';
  /** Classes for the column's cells: a width, or "max-md:hidden" for what a phone can do without. */
  className?: string;
}

export interface TableProps<Row> {
  columns: readonly Column<Row>[];
  rows: readonly Row[];
  rowKey: (row: Row) => string | number;
  /** What the table lists, for screen readers. */
  label: string;
  onRowClick?: (row: Row) => void;
  /** Shown in place of the rows when there are none: an EmptyState. */
  empty?: ReactNode;
  /** Layout only. A height makes the rows scroll under the head. */
  className?: string;
}

const ALIGN = { left: 'text-left', center: 'text-center', right: 'text-right whitespace-nowrap' };

/** Rows of one kind. A table whose rows are dragged or edited is put together from TableFrame and its parts. */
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

/** The scrolling frame with its `<table>`; put a TableHead and a `<tbody>` of TableRow inside. */
export function TableFrame({ label, className, children }: { label: string; className?: string; children: ReactNode }) {
  return (
    <section
      aria-label={label}
      // What scrolls must be reachable for those who scroll by keyboard.
      // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex
      tabIndex={0}
      // Relative: hidden texts and inputs of the rows scroll with them. Measured from the window, they would lengthen it.
      className={cn('relative overflow-auto rounded-lg border border-line bg-surface', className)}
    >
      <table className="w-full border-separate border-spacing-0 text-base">{children}</table>
    </section>
  );
}

/** The head stays in view while the rows scroll. */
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
  /** Makes the whole row a target, by finger and by Enter. */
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
