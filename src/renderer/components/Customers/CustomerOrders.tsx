import { channelOf, ORDER_STATUS_LABELS } from '@renderer/components/Orders/order-labels';
import { OrderModal } from '@renderer/components/Orders/OrderModal';
import { SourceBadge } from '@renderer/components/Orders/SourceBadge';
import { formatCurrency, formatDateTime, type RequestState, useRequest } from '@renderer/lib';
import { Badge, EmptyState, Loaded } from '@renderer/ui';
import type { CustomerOrder } from '@shared/channels/customers';
import { IpcChannel } from '@shared/types/ipc.types';
import { ReceiptText } from 'lucide-react';
import { useState } from 'react';

import { Searching } from './Searching';

/** The customer's orders, newest first. Clicking on one shows its details. */
export function CustomerOrders({ request }: { request: RequestState<CustomerOrder[]> }) {
  const [opened, setOpened] = useState<CustomerOrder | null>(null);
  return (
    <Loaded request={request} skeleton={<Searching>Buscando histórico de pedidos...</Searching>}>
      {(orders) => (
        <>
          {orders.length === 0 && <EmptyState icon={ReceiptText} title="Histórico de pedidos vazio." />}
          <ul className="flex flex-col gap-2">
            {orders.map((order) => (
              <li key={order.id}>
                <button
                  type="button"
                  onClick={() => setOpened(order)}
                  className="border-line hover:bg-sunken flex w-full items-center gap-3 rounded-lg border p-3 text-left"
                >
                  <SourceBadge source={channelOf(order)} />
                  <span className="min-w-0 flex-1">
                    <span className="flex flex-wrap items-center gap-2 font-bold">
                      #{order.id}
                      <Badge tone={order.status}>{ORDER_STATUS_LABELS[order.status]}</Badge>
                    </span>
                    <span className="text-muted block text-sm">{formatDateTime(order.createdAt)}</span>
                    <span className="text-muted block text-sm">{order.items.length} itens • Clique para detalhes</span>
                  </span>
                  <strong className="text-lg">{formatCurrency(order.total)}</strong>
                </button>
              </li>
            ))}
          </ul>
          {opened && <OpenedOrder order={opened} onClose={() => setOpened(null)} />}
        </>
      )}
    </Loaded>
  );
}

/** Shows an order's details. The complete order is loaded, because `order` lacks the extras of the dishes. */
function OpenedOrder({ order, onClose }: { order: CustomerOrder; onClose: () => void }) {
  const details = useRequest(IpcChannel.ORDERS_GET, [order.id]);
  return <OrderModal order={details.data ?? order} onClose={onClose} />;
}
