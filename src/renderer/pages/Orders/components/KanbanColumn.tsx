import { cn } from '@renderer/lib/cn';
import { TINTS } from '@renderer/ui';
import type { OrderListEntry } from '@shared/channels/orders';
import type { OrderStatus } from '@shared/types/values';
import { memo, useMemo, useRef } from 'react';

import { ORDER_STATUS_LABELS } from '../../../components/Orders/order-labels';
import { useListMotion } from '../useListMotion';
import { OrderCard } from './OrderCard';

interface KanbanColumnProps {
  status: OrderStatus;
  /** All orders on the board. The column shows only those with its status. */
  orders: OrderListEntry[];
  onCardClick: (order: OrderListEntry) => unknown;
  onCardAction: (order: OrderListEntry) => unknown;
}

export const KanbanColumn = memo(function KanbanColumn({
  status,
  orders,
  onCardClick,
  onCardAction,
}: KanbanColumnProps) {
  const own = useMemo(() => orders.filter((order) => belongsTo(order, status)), [orders, status]);
  const list = useRef<HTMLUListElement>(null);
  useListMotion(
    list,
    own.map(({ id }) => id),
  );
  const title = ORDER_STATUS_LABELS[status];
  return (
    <section
      aria-label={title}
      className={cn(
        'bg-sunken flex h-full min-w-51 flex-1 snap-start flex-col overflow-hidden rounded-lg border-t-4 border-(--tint) max-sm:min-w-[82vw]',
        TINTS[status],
      )}
    >
      <header className="flex items-center justify-between px-3 py-2">
        <h2 className="text-ink font-bold">{title}</h2>
        <span className="tinted min-w-8 rounded-full border px-2 text-center font-bold">{own.length}</span>
      </header>
      <ul
        ref={list}
        className="relative min-h-0 flex-1 space-y-2 overflow-x-hidden overflow-y-auto px-2 pb-2 [overflow-anchor:none]"
      >
        {own.map((order) => (
          // These classes make the browser render only the cards in view, because a column may have a hundred.
          <li key={order.id} className="[contain-intrinsic-height:auto_11rem] [content-visibility:auto]">
            <OrderCard order={order} onClick={onCardClick} onAction={onCardAction} />
          </li>
        ))}
      </ul>
    </section>
  );
});

const belongsTo = (order: OrderListEntry, status: OrderStatus) =>
  order.status === status && !(status === 'delivering' && order.orderType === 'table');
