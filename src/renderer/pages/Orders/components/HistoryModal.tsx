import { SourceBadge } from '@renderer/components/Orders/SourceBadge';
import { formatCurrency, formatTime, useRequest } from '@renderer/lib';
import { Badge, type Column, Dialog, EmptyState, Loaded, SearchInput, Select, Table } from '@renderer/ui';
import type { OrderListEntry } from '@shared/channels/orders';
import { IpcChannel } from '@shared/types/ipc.types';
import { History } from 'lucide-react';
import { useState } from 'react';

import { CHANNEL_FILTERS, channelOf, orderTypeLabel } from '../../../components/Orders/order-labels';
import {
  filterOrders,
  historyCustomerName,
  type HistoryFilters,
  historyStatusLabel,
  localDay,
  STATUS_FILTERS,
} from '../todays-orders';

interface HistoryModalProps {
  /** The selected filters. The page stores them, so that they are still set when the dialog is opened again. */
  filters: HistoryFilters;
  onFilter: (filters: HistoryFilters) => void;
  onClose: () => void;
  onOrderClick: (order: OrderListEntry) => void;
}

/** More orders than any restaurant has in a day, so the list is always complete. */
const NO_LIMIT = 5_000;

const COLUMNS: Column<OrderListEntry>[] = [
  { key: 'id', header: 'ID', cell: ({ id }) => <span className="font-bold">#{id}</span> },
  { key: 'time', header: 'Hora', cell: ({ createdAt }) => formatTime(createdAt) },
  {
    key: 'customer',
    header: 'Cliente',
    cell: (order) => <span className="block truncate">{historyCustomerName(order)}</span>,
    className: 'w-full max-w-0 min-w-32',
  },
  { key: 'channel', header: 'Canal', cell: (order) => <SourceBadge source={channelOf(order)} className="size-7" /> },
  { key: 'type', header: 'Tipo', cell: orderTypeLabel, className: 'max-md:hidden whitespace-nowrap' },
  { key: 'total', header: 'Valor', cell: ({ total, subtotal }) => formatCurrency(total || subtotal), align: 'right' },
  {
    key: 'status',
    header: 'Status',
    cell: ({ status }) => <Badge tone={status}>{historyStatusLabel(status)}</Badge>,
  },
];

/** The dialog with all orders of today, including finished and cancelled ones. */
export function HistoryModal({ filters, onFilter, onClose, onOrderClick }: HistoryModalProps) {
  const [day] = useState(localDay);
  const orders = useRequest(IpcChannel.ORDERS_LIST, [{ dateRange: day, limit: NO_LIMIT }]);
  const shown = filterOrders(orders.data ?? [], filters);

  return (
    <Dialog
      size="xl"
      title="Histórico de Pedidos de Hoje"
      onClose={onClose}
      footer={
        <p className="text-muted flex w-full flex-wrap justify-between gap-2 text-sm">
          <span>Total de {shown.length} pedido(s) listado(s)</span>
          <span>ZarnFood • Pedidos do dia</span>
        </p>
      }
    >
      <div className="flex h-[60vh] flex-col gap-4">
        <div className="grid gap-3 sm:grid-cols-[1fr_13rem_13rem]">
          <SearchInput
            label="Buscar por cliente ou código..."
            value={filters.search}
            onChange={(search) => onFilter({ ...filters, search })}
          />
          <Select
            aria-label="Status"
            options={STATUS_FILTERS}
            value={filters.status}
            onChange={(status) => onFilter({ ...filters, status })}
          />
          <Select
            aria-label="Canal"
            options={CHANNEL_FILTERS}
            value={filters.channel}
            onChange={(channel) => onFilter({ ...filters, channel })}
          />
        </div>
        <Loaded request={orders}>
          {() => (
            <Table
              label="Pedidos de hoje"
              columns={COLUMNS}
              rows={shown}
              rowKey={({ id }) => id}
              onRowClick={onOrderClick}
              className="min-h-0 flex-1"
              empty={
                <EmptyState
                  icon={History}
                  title="Nenhum pedido encontrado hoje"
                  description="Tente ajustar seus filtros ou realizar uma busca."
                />
              }
            />
          )}
        </Loaded>
      </div>
    </Dialog>
  );
}
