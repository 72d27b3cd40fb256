/*
 * Lets staff pick a destination from a grid of tables and confirm the transfer. A press on a tile
 * only marks it; the move starts with the primary button, which stays disabled until a table is
 * chosen. While the move is running, the dialog is marked busy and its buttons are blocked.
 */
import { cn } from '@renderer/lib';
import { moveFocus } from '@renderer/lib/arrow-keys';
import { Button, Dialog, EmptyState, usePending } from '@renderer/ui';
import type { TableDetails, TableSummary } from '@shared/channels/tables';
import { Utensils } from 'lucide-react';
import { useState } from 'react';

interface TransferTableModalProps {
  table: TableDetails;
  tables: TableSummary[];
  onClose: () => void;
  onEscape: () => void;
  /** Moves the guests to the chosen table, and then closes the dialog. */
  onConfirm: (tableNumber: number) => unknown;
}

/** Asks which table the guests have moved to. If that table is occupied, the two bills become one. */
export function TransferTableModal({ table, tables, onClose, onEscape, onConfirm }: TransferTableModalProps) {
  // Holds the table's number, not its id, because that is what `onConfirm` takes. Null means that
  // nothing is chosen yet, and the button then shows "?".
  const [chosen, setChosen] = useState<number | null>(null);
  // The null check narrows the type for `onConfirm`; the disabled button already keeps staff from
  // confirming without a choice.
  const [moving, move] = usePending(() => (chosen === null ? undefined : onConfirm(chosen)));
  // Leaves out the table itself and tables being cleaned. Occupied and reserved ones remain valid
  // destinations.
  const destinations = tables.filter(({ number, status }) => number !== table.number && status !== 'cleaning');
  return (
    <Dialog
      size="lg"
      title="Transferir Mesa"
      description={`Mesa ${table.number} → Selecione o destino`}
      onClose={onClose}
      onEscape={onEscape}
      busy={moving}
      footer={
        <>
          <Button onClick={onClose} disabled={moving}>
            Cancelar
          </Button>
          <Button variant="primary" onClick={move} loading={moving} disabled={chosen === null}>
            Transferir para Mesa {chosen ?? '?'}
          </Button>
        </>
      }
    >
      {destinations.length === 0 ? (
        <EmptyState icon={Utensils} title="Nenhuma outra mesa para onde transferir" />
      ) : (
        <div data-tiles className="grid grid-cols-[repeat(auto-fill,minmax(5.5rem,1fr))] gap-2">
          {destinations.map(({ id, number, status }) => (
            <button
              key={id}
              type="button"
              data-tile
              aria-pressed={number === chosen}
              onKeyDown={moveFocus}
              onClick={() => setChosen(number)}
              className={cn(
                'tinted flex h-16 flex-col items-center justify-center rounded-md border-2 leading-tight select-none hover:border-(--tint)',
                status === 'occupied' ? 'tint-danger' : 'tint-success',
                number === chosen && 'border-brand bg-brand text-on-brand hover:border-brand',
              )}
            >
              <span className="text-xl font-bold">{number}</span>
              <span className="text-xs">{stateOf(status)}</span>
            </button>
          ))}
        </div>
      )}
    </Dialog>
  );
}

/**
 * Whatever is neither occupied nor reserved counts as free. That would include a table being
 * cleaned, so this relies on `destinations` having removed those first.
 */
function stateOf(status: TableSummary['status']): string {
  if (status === 'occupied') return 'Ocupada';
  return status === 'reserved' ? 'Reserv.' : 'Livre';
}
