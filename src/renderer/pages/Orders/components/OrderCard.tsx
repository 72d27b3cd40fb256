import { SourceBadge } from '@renderer/components/Orders/SourceBadge';
import { cn, formatCurrency } from '@renderer/lib';
import { useNow } from '@renderer/lib/useNow';
import { Badge, Button } from '@renderer/ui';
import type { OrderListEntry } from '@shared/channels/orders';
import { CalendarClock, Clock } from 'lucide-react';
import { memo } from 'react';

import { channelOf, orderTypeLabel } from '../../../components/Orders/order-labels';
import {
  cardCustomerName,
  channelHeaderColor,
  formatElapsedMinutes,
  minutesSinceCreation,
  nextActionLabel,
  urgencyOf,
} from '../order-card';

interface OrderCardProps {
  order: OrderListEntry;
  onClick: (order: OrderListEntry) => unknown;
  onAction: (order: OrderListEntry) => unknown;
}

const URGENCY = { calm: 'text-success', due: 'text-warning', late: 'text-danger' };

export const OrderCard = memo(function OrderCard({ order, onClick, onAction }: OrderCardProps) {
  const count = order.itemsCount ?? order.items?.length ?? 0;
  const action = nextActionLabel(order.status, order.orderType, order.paymentStatus);
  const alert = alertOf(order);
  return (
    <article
      className={cn(
        'relative rounded-lg border bg-surface shadow-sm has-[>button:hover]:border-line-strong',
        alert ? 'border-danger' : 'border-line',
      )}
    >
      {alert && (
        <span className="ring-danger pointer-events-none absolute inset-0 z-10 animate-pulse rounded-lg ring-4 ring-inset" />
      )}
      {/* This button fills the whole card, behind its text and the button for the next status. It opens the order. */}
      <button
        type="button"
        aria-label={`Abrir pedido ${order.id}`}
        onClick={() => onClick(order)}
        className="absolute inset-0 rounded-lg focus-visible:-outline-offset-3"
      />
      <div className="pointer-events-none relative *:first:rounded-t-[0.6875rem]">
        {alert && (
          <p className="bg-danger text-on-brand px-1 py-1 text-center text-xs font-bold tracking-tight text-balance uppercase">
            {alert}
          </p>
        )}
        <header className={cn('flex h-8 items-center gap-2 px-2.5', channelHeaderColor(order))}>
          <span className="flex items-center gap-1.5 text-lg font-bold">
            {order.orderTiming === 'SCHEDULED' && <CalendarClock aria-label="Agendado" className="size-4.5" />}#
            {order.id}
          </span>
          <span className="min-w-0 flex-1 truncate text-center text-sm font-bold uppercase">
            {orderTypeLabel(order)}
          </span>
          <SourceBadge source={channelOf(order)} className="size-6" />
        </header>
        <div className="p-2 pt-1.5">
          <h3 className={cn('truncate font-semibold', order.orderType === 'table' && 'text-source-table')}>
            {cardCustomerName(order)}
          </h3>
          <p className="flex items-baseline justify-between gap-3">
            <span className="text-muted">
              {count} {count === 1 ? 'item' : 'itens'}
            </span>
            <span className="text-lg font-bold">{formatCurrency(order.total)}</span>
          </p>
          <div className="mt-0.5 flex items-center justify-between gap-1">
            <WaitingTime createdAt={order.createdAt} />
            {order.paymentStatus === 'paid' ? (
              <Badge tone="success">PAGO</Badge>
            ) : (
              <Badge tone="warning">PENDENTE</Badge>
            )}
          </div>
          {action && (
            <Button
              variant="primary"
              fullWidth
              aria-label={`${action} pedido ${order.id}`}
              onClick={() => onAction(order)}
              className="pointer-events-auto mt-1.5"
            >
              {action}
            </Button>
          )}
        </div>
      </div>
    </article>
  );
}, showsTheSame);

/** Compares orders by their content, because each reload creates new objects for all of them. */
function showsTheSame(before: OrderCardProps, after: OrderCardProps): boolean {
  return (
    before.onClick === after.onClick &&
    before.onAction === after.onAction &&
    JSON.stringify(before.order) === JSON.stringify(after.order)
  );
}

function WaitingTime({ createdAt }: { createdAt: string }) {
  const minutes = minutesSinceCreation(createdAt, useNow());
  return (
    <span className={cn('flex items-center gap-1 font-semibold whitespace-nowrap', URGENCY[urgencyOf(minutes)])}>
      {/* The clock icon is hidden in narrow windows, where it doesn't fit beside the badge "PENDENTE" of the card. */}
      <Clock aria-hidden className="size-4 max-xl:hidden" />
      {formatElapsedMinutes(minutes)} min
    </span>
  );
}

function alertOf({ externalCancellationRequested, itemCancelledAlert }: OrderListEntry): string | undefined {
  if (externalCancellationRequested) return 'Cancelamento Solicitado';
  return itemCancelledAlert ? 'Cancelamento de Item' : undefined;
}
