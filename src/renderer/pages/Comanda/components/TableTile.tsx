/*
 * Draws one table as a large button that opens the table's page. `stateOf` reduces the table's
 * status and ready orders to one label and one set of classes, while the amount and the badge are
 * read directly from the table. An occupied table with a ready order therefore says "Pronto!" and
 * still shows its amount.
 */
import { formatMoney } from '@shared/utils/money';
import type { WaiterTable } from '@shared/waiter-api';

import { go, tablePath } from '../navigation';

export function TableTile({ table }: { table: WaiterTable }) {
  const { number, status, activeOrderCount, totalAmount, hasReadyOrders } = table;
  // The frame, the dot and the label take their colour from `--tint`, so each `look` has to name a
  // tint class.
  const { label, look } = stateOf(table);
  return (
    <li>
      <button
        type="button"
        onClick={() => go(tablePath(number))}
        className={`active:bg-raised relative flex h-28 w-full flex-col items-center justify-center rounded-xl border-2 ${look}`}
      >
        {hasReadyOrders && (
          <span aria-hidden className="absolute -inset-0.5 animate-pulse rounded-xl border-4 border-(--tint)" />
        )}
        <span className="text-ink text-3xl font-extrabold">{number}</span>
        <span className="flex items-center gap-1.5 text-sm font-semibold text-(--tint)">
          <span aria-hidden className="size-2 rounded-full bg-(--tint)" />
          {label}
        </span>
        {status === 'occupied' && <span className="text-ink text-sm font-semibold">{formatMoney(totalAmount)}</span>}
        {activeOrderCount > 0 && (
          <span className="bg-danger text-on-brand absolute top-1.5 right-1.5 flex size-6 items-center justify-center rounded-full text-xs font-bold">
            {activeOrderCount}
          </span>
        )}
      </button>
    </li>
  );
}

/** Label and colours of a table. A ready order matters more than the table's status, because the food gets cold. */
function stateOf({ status, hasReadyOrders }: WaiterTable): { label: string; look: string } {
  // Must stay the first check, or an occupied table would return "Ocupada" before its ready order
  // is considered.
  if (hasReadyOrders) return { label: 'Pronto!', look: 'tint-amber tinted' };
  if (status === 'occupied') return { label: 'Ocupada', look: 'tint-danger bg-surface border-(--tint)' };
  if (status === 'cleaning') return { label: 'Limpeza', look: 'tint-status-confirmed bg-surface border-(--tint)' };
  // Takes in each status not named above, so a new status appears as free until it gets its own
  // line.
  return { label: 'Livre', look: 'tint-success border-line' };
}
