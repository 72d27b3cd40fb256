/*
 * Lists past orders in a table and loads older ones page by page on request. The first page comes
 * from the parent as a prop, while the later pages live in local state and are joined to it on
 * each render. The id of the last order shown serves as the cursor for the next page. The state
 * also remembers which first page it continues, so a reloaded first page makes the older orders
 * lapse without an effect.
 */
import { SourceBadge } from '@renderer/components/Orders/SourceBadge';
import { formatCurrency, orToast, parseDbDate, orderPaymentLabel } from '@renderer/lib';
import { historyStatusLabel } from '@renderer/pages/Orders/todays-orders';
import { Badge, Button, type Column, IconButton, Table } from '@renderer/ui';
import type { OrderHistoryEntry } from '@shared/channels/reports';
import { Eye, History } from 'lucide-react';
import { useState } from 'react';

import { NothingToReport } from './shared';

/** The number of orders that are loaded at a time, because a year may have hundreds of thousands. */
export const HISTORY_PAGE = 100;

interface HistoryTabProps {
  /** The first page, with the newest orders. */
  data: OrderHistoryEntry[];
  /** Loads the next page: the orders that are older than the given one. */
  onReadOlder: (lastId: number) => Promise<OrderHistoryEntry[]>;
  /**
   * Called with the whole order when its eye button is pressed. The result is ignored.
   */
  onViewDetails: (order: OrderHistoryEntry) => unknown;
}

export function HistoryTab({ data, onReadOlder, onViewDetails }: HistoryTabProps) {
  // `after` holds the first page that `orders` continues, and `isAll` becomes true once a page
  // comes back short.
  const [older, setOlder] = useState({ after: data, orders: [] as OrderHistoryEntry[], isAll: false });
  // This compares the array itself, not its content. The parent must pass the same array until it
  // really reloads, or the older orders would vanish on its next render.
  const isFirstPageReloaded = older.after !== data;
  const { orders: followers, isAll } = isFirstPageReloaded ? { orders: [], isAll: false } : older;
  const orders = [...data, ...followers];
  // The last order is the oldest one loaded, and its id tells where the next page starts. It is
  // undefined only when there are no orders at all.
  const last = orders.at(-1);
  if (!last) return <NothingToReport icon={History} text="Nenhum pedido encontrado neste período." />;

  // Appends one page. If the load yields nothing because it failed, the state stays as it was and
  // the button can be pressed again. `data` is the first page from when the button was pressed, so
  // an answer that arrives after a reload carries the old `after` and is ignored.
  async function readOlder(lastId: number) {
    const next = await orToast(onReadOlder(lastId), 'Erro ao carregar pedidos');
    // Fewer than 100 orders mean that the end is reached. If the last page holds exactly 100, the
    // button stays, and the next press gets an empty array, which is truthy and so sets `isAll`.
    if (next) setOlder({ after: data, orders: [...followers, ...next], isAll: next.length < HISTORY_PAGE });
  }

  const columns: Column<OrderHistoryEntry>[] = [
    { key: 'id', header: 'Pedido', cell: ({ id }) => <strong>#{id}</strong> },
    {
      key: 'time',
      header: 'Data/Hora',
      cell: ({ createdAt }) => formatMoment(createdAt),
      className: 'whitespace-nowrap',
    },
    {
      key: 'customer',
      header: 'Cliente',
      cell: (order) => (
        <>
          <span className="block font-semibold wrap-anywhere">{order.customerName || 'Cliente Balcão'}</span>
          <span className="text-muted line-clamp-2 text-sm wrap-anywhere">
            {orderPaymentLabel(order, 'Pendente')} • {order.paymentStatus === 'paid' ? 'Pago' : 'Pendente'}
          </span>
        </>
      ),
    },
    { key: 'channel', header: 'Canal', cell: ({ source }) => <SourceBadge source={source} className="size-7" /> },
    {
      key: 'status',
      header: 'Status',
      // A long reason is cut to one line, so the full text is kept in the tooltip.
      cell: ({ status, cancelReason }) => (
        <>
          <Badge tone={status}>{historyStatusLabel(status)}</Badge>
          {status === 'cancelled' && cancelReason && (
            <span title={cancelReason} className="text-danger block max-w-48 truncate text-sm italic">
              {cancelReason}
            </span>
          )}
        </>
      ),
    },
    { key: 'total', header: 'Total', cell: ({ total }) => formatCurrency(total), align: 'right' },
    {
      key: 'actions',
      header: 'Ações',
      cell: (order) => <IconButton icon={Eye} label="Ver Detalhes" onClick={() => onViewDetails(order)} />,
      align: 'right',
    },
  ];
  // A first page of, say, 40 orders is already complete, so the button appears only if that page
  // is full.
  return (
    <>
      <Table label="Histórico de pedidos" columns={columns} rows={orders} rowKey={({ id }) => id} />
      {data.length === HISTORY_PAGE && !isAll && (
        <p className="flex justify-center pt-4">
          <Button onClick={() => readOlder(last.id)}>Mostrar pedidos anteriores</Button>
        </p>
      )}
    </>
  );
}

/**
 * Created once, because building a formatter costs far more than using it for each row.
 */
const moment = new Intl.DateTimeFormat('pt-BR', { dateStyle: 'short', timeStyle: 'short' });

/** Formats a stored time as "25/12/2026 18:30". */
function formatMoment(stored: string): string {
  // The pt-BR format puts a comma between date and time, which is removed here. A time that can't
  // be parsed leaves the cell empty.
  const date = parseDbDate(stored);
  return date ? moment.format(date).replace(',', '') : '';
}
