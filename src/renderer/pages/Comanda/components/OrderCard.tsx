import type { BillLine, TableOrderDetails } from '@shared/channels/tables';
import type { OrderStatus } from '@shared/types/values';
import { formatMoney } from '@shared/utils/money';
import { formatQuantity } from '@shared/utils/quantity';
import { unitPriceWithExtras } from '@shared/utils/table-bill';
import { HandPlatter } from 'lucide-react';
import { useState } from 'react';

import { Button } from './Button';

const STATUS_LABELS: Partial<Record<OrderStatus, string>> = {
  new: 'Aguardando',
  confirmed: 'Confirmado',
  preparing: 'Preparo',
  ready: 'Pronto (Servir!)',
};

function statusLook(status: OrderStatus): string {
  if (status === 'ready') return 'tint-warning animate-pulse';
  return status === 'delivered' ? 'tint-success' : 'tint-muted';
}

interface OrderCardProps {
  order: TableOrderDetails;
  onServe: () => Promise<void>;
}

export function OrderCard({ order: { id, status, total, items }, onServe }: OrderCardProps) {
  const isReady = status === 'ready';
  const [keepsButtonSpace] = useState(status !== 'delivered');
  return (
    <article className={`bg-surface overflow-hidden rounded-xl border ${isReady ? 'border-amber' : 'border-line'}`}>
      {/* `min-h-14` has room for a status in two lines, so that a longer status doesn't move the buttons below. */}
      <header className="flex min-h-14 items-center gap-2.5 px-4 pt-3">
        <h2 className="text-lg font-bold">#{id}</h2>
        <p className={`tinted rounded-full border px-2.5 text-sm font-bold ${statusLook(status)}`}>
          {STATUS_LABELS[status] ?? 'Entregue'}
        </p>
        <p className="ml-auto text-lg font-bold whitespace-nowrap">{formatMoney(total)}</p>
      </header>
      <ul className="divide-line divide-y px-4 py-1">
        {items.map((line) => (
          <Line key={line.id} line={line} />
        ))}
      </ul>
      {keepsButtonSpace && (
        <div className={`p-3 pt-1 ${status === 'delivered' ? 'invisible' : ''}`}>
          <Button look={isReady ? 'urgent' : 'plain'} icon={HandPlatter} onPress={onServe}>
            Entregar Pedido
          </Button>
        </div>
      )}
    </article>
  );
}

/**
 * One dish of the order. Units already paid or returned are listed below it, because they explain why the total is
 * lower.
 */
function Line({ line }: { line: BillLine }) {
  const { quantity, productName, notes, extras, paidQuantity, cancelledQuantity } = line;
  const settled = [
    paidQuantity > 0 && `${formatQuantity(paidQuantity)} já pago`,
    cancelledQuantity > 0 && `${formatQuantity(cancelledQuantity)} devolvido`,
  ].filter(Boolean);
  return (
    <li className="flex justify-between gap-3 py-2">
      <div className="min-w-0 wrap-anywhere">
        <p>
          <b>{formatQuantity(quantity)}x</b> {productName}
        </p>
        {extras.length > 0 && (
          <p className="text-muted text-sm">{extras.map(({ extraName }) => `+ ${extraName}`).join(', ')}</p>
        )}
        {notes && <p className="text-muted text-sm">{notes}</p>}
        {settled.length > 0 && <p className="text-success text-sm font-semibold">{settled.join(', ')}</p>}
      </div>
      <span className="whitespace-nowrap">{formatMoney(quantity * unitPriceWithExtras(line))}</span>
    </li>
  );
}
