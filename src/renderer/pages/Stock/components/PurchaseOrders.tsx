import { formatDate } from '@renderer/lib';
import { Badge, Button, type Column, EmptyState, Table, type Tone } from '@renderer/ui';
import type { PurchasePage } from '@shared/channels/purchase';
import type { PurchaseOrder } from '@shared/types/records';
import { formatMoney } from '@shared/utils/money';
import { PackageCheck, ShoppingCart } from 'lucide-react';

type ListedOrder = PurchasePage['orders'][number];

const SOURCES: Readonly<Record<PurchaseOrder['source'], string>> = {
  manual: 'Manual',
  nfe_import: 'NF-e',
  auto_replenishment: 'Reposição',
};

const STATUSES: Readonly<Record<PurchaseOrder['status'], { label: string; tone: Tone }>> = {
  received: { label: 'Recebido', tone: 'success' },
  partial: { label: 'Parcial', tone: 'warning' },
  draft: { label: 'Rascunho', tone: 'neutral' },
  cancelled: { label: 'Cancelado', tone: 'danger' },
};

interface PurchaseOrdersProps {
  orders: ListedOrder[];
  onEdit: (orderId: number) => void;
  onReceive: (orderId: number) => void;
}

export function PurchaseOrders({ orders, onEdit, onReceive }: PurchaseOrdersProps) {
  const columns: Column<ListedOrder>[] = [
    { key: 'id', header: 'Pedido ID', cell: ({ id }) => <strong>#{id}</strong> },
    {
      key: 'supplier',
      header: 'Fornecedor',
      cell: ({ supplier }) => <span className="line-clamp-2 wrap-anywhere">{supplier?.name ?? 'Sem fornecedor'}</span>,
      className: 'w-full min-w-48',
    },
    { key: 'source', header: 'Origem', cell: ({ source }) => SOURCES[source] },
    {
      key: 'status',
      header: 'Status',
      cell: ({ status }) => <Badge tone={STATUSES[status].tone}>{STATUSES[status].label}</Badge>,
    },
    {
      key: 'receivedAt',
      header: 'Recebido Em',
      cell: ({ receivedAt }) => (receivedAt ? formatDate(receivedAt) : '-'),
      className: 'whitespace-nowrap',
    },
    { key: 'subtotal', header: 'Subtotal', cell: ({ subtotal }) => formatMoney(subtotal), align: 'right' },
    {
      key: 'total',
      header: 'Total Nota',
      cell: ({ totalCost }) => <strong>{formatMoney(totalCost)}</strong>,
      align: 'right',
    },
    {
      key: 'actions',
      header: 'Ações',
      cell: ({ id, status }) => (
        <div className="flex justify-end gap-1.5">
          {status === 'draft' && (
            <Button size="sm" onClick={() => onEdit(id)}>
              Editar
            </Button>
          )}
          {(status === 'draft' || status === 'partial') && (
            <Button size="sm" variant="primary" icon={PackageCheck} onClick={() => onReceive(id)}>
              Dar Entrada
            </Button>
          )}
        </div>
      ),
    },
  ];
  return (
    <Table
      label="Pedidos de compra"
      columns={columns}
      rows={orders}
      rowKey={({ id }) => id}
      className="min-h-0"
      empty={
        <EmptyState
          icon={ShoppingCart}
          title="Nenhum pedido de compra"
          description="Crie um pedido, importe a nota do fornecedor ou deixe a reposição sugerir o que comprar."
          className="border-line bg-surface rounded-lg border"
        />
      }
    />
  );
}
