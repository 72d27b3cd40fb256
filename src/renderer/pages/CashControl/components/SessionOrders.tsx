import { PAYMENT_METHOD_ICONS } from '@renderer/components/Orders/payment-methods';
import { cn, formatCurrency, formatTime, orderPaymentLabel } from '@renderer/lib';
import type { SessionOrder } from '@shared/channels/cash';
import { amountToCollect } from '@shared/utils/order-totals';
import { CreditCard, type LucideIcon } from 'lucide-react';

const ICONS: Readonly<Record<string, LucideIcon>> = PAYMENT_METHOD_ICONS;

/** Every order of a session, the cancelled and the unpaid ones too. */
export const SessionOrders = ({ orders }: { orders: SessionOrder[] }) => (
  <ul className="divide-line border-line divide-y rounded-lg border">
    {orders.map((order) => {
      const Icon = ICONS[order.paymentMethod ?? ''] ?? CreditCard;
      return (
        <li key={order.id} className="flex items-center gap-3 px-4 py-2.5">
          <strong className="w-20 shrink-0">#{order.id}</strong>
          <div className="min-w-0 flex-1">
            <p className="truncate font-semibold">{order.customerName || 'Cliente Balcão'}</p>
            <p className="text-muted flex items-center gap-1.5 text-sm">
              <Icon aria-hidden className="size-4" />
              {[orderPaymentLabel(order), reasonUncounted(order)].filter(Boolean).join(' • ')}
            </p>
          </div>
          <p className="text-right">
            <strong className={cn('block', reasonUncounted(order) ? 'text-muted' : 'text-success')}>
              {formatCurrency(amountToCollect(order))}
            </strong>
            <span className="text-muted text-sm">{formatTime(order.createdAt)}</span>
          </p>
        </li>
      );
    })}
  </ul>
);

/** Whoever adds up the list must know what the session's total leaves out. */
function reasonUncounted({ status, paymentStatus }: SessionOrder): string | undefined {
  if (status === 'cancelled') return 'Cancelado';
  return paymentStatus === 'paid' ? undefined : 'Não pago';
}
