import { cn, formatCurrency } from '@renderer/lib';
import { moveFocus } from '@renderer/lib/arrow-keys';
import { TINTS } from '@renderer/ui';
import type { TableSummary } from '@shared/channels/tables';
import { Clock, Users } from 'lucide-react';

import { formatElapsedShort } from '../elapsed';
import { TABLE_STATUS_LABELS, TABLE_STATUS_STYLES } from '../table-status';

interface TableCardProps {
  table: TableSummary;
  selected: boolean;
  onClick: () => void;
  /** True on the floor map: the card then fills the table's place and has its shape. */
  isMapView?: boolean;
}

export function TableCard({ table, selected, onClick, isMapView = false }: TableCardProps) {
  const { number, seats, status, shape, totalAmount, occupiedSince } = table;
  const label = TABLE_STATUS_LABELS[status] ?? '';
  const isOccupied = status === 'occupied';
  const isRound = isMapView && shape === 'round';
  const amount = isOccupied && totalAmount > 0 ? formatCurrency(totalAmount) : '';
  const elapsed = isOccupied ? formatElapsedShort(occupiedSince) : '';

  return (
    <button
      type="button"
      data-tile
      data-number={number}
      onClick={onClick}
      onKeyDown={moveFocus}
      className={cn(
        'tinted @container relative flex w-full flex-col items-center justify-between border-2 p-1.5 text-center leading-tight transition-transform select-none hover:border-(--tint)',
        TINTS[TABLE_STATUS_STYLES[status] ?? 'success'],
        isMapView ? 'h-full' : 'aspect-square',
        isRound ? 'rounded-full py-2.5' : 'rounded-lg',
        selected && 'border-(--tint) ring-focus scale-103 ring-3',
      )}
    >
      <span className="sr-only">{[`Mesa ${number}`, label, amount, elapsed].filter(Boolean).join(', ')}</span>
      <span aria-hidden className={cn('flex w-full items-center gap-1 text-xs', isRound && 'justify-center gap-2')}>
        <span className={cn('size-2 shrink-0 rounded-full bg-(--tint)', isOccupied && 'animate-pulse')} />
        {/* Round and narrow cards have no room for the status text. Their colour shows the status. */}
        {!isRound && <span className="hidden truncate @min-[7.25rem]:block">{label}</span>}
        <span className={cn('flex items-center gap-1', !isRound && 'ml-auto')}>
          <Users aria-hidden className="size-3.5" />
          {seats}
        </span>
      </span>
      <span aria-hidden className={cn('font-extrabold', isOccupied ? 'text-2xl' : 'text-3xl')}>
        {number}
      </span>
      {isOccupied ? (
        <span
          aria-hidden
          className="flex min-h-8 w-full flex-col items-center justify-center border-t border-dashed border-(--tint)/50 pt-0.5 text-xs"
        >
          {amount && <span className="leading-tight font-bold whitespace-nowrap @min-[5.9rem]:text-sm">{amount}</span>}
          {elapsed && (
            <span className="flex items-center gap-1">
              <Clock aria-hidden className="size-3" />
              {elapsed}
            </span>
          )}
        </span>
      ) : (
        <span aria-hidden className="text-sm font-semibold">
          {status === 'available' ? 'Livre' : label}
        </span>
      )}
    </button>
  );
}
