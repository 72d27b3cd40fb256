/*
 * Lists a session's orders, with one line for each payment rather than for each order. Orders are
 * grouped by `paymentId`, or by their own id if they have none, and the group's key becomes the
 * number on the line. The first order of a group supplies the icon, payment label, status and
 * time, while names and amounts are gathered from all its orders. `reasonUncounted` decides both
 * the extra label and whether the amount is muted.
 */
import { PAYMENT_METHOD_ICONS } from '@renderer/components/Orders/payment-methods';
import { cn, formatCurrency, formatTime, orderPaymentLabel } from '@renderer/lib';
import type { SessionOrder } from '@shared/channels/cash';
import { groupBy } from '@shared/utils/group-by';
import { sumMoney } from '@shared/utils/money';
import { totalMinusPaidOnline } from '@shared/utils/order-totals';
import { CreditCard, type LucideIcon } from 'lucide-react';

/**
 * The wider key type allows a lookup with any string, including the empty one used when there is
 * no payment method. A key without an icon gives undefined at run time, so the lookup needs its
 * fallback.
 */
const ICONS: Readonly<Record<string, LucideIcon>> = PAYMENT_METHOD_ICONS;

/** All orders of a cash session, including cancelled and unpaid ones. Orders that were paid together share one line. */
export const SessionOrders = ({ orders }: { orders: SessionOrder[] }) => (
  <ul className="divide-line border-line divide-y rounded-lg border">
    {[...groupBy(orders, ({ id, paymentId }) => paymentId ?? id)].map(([id, parts]) => {
      // The cast holds because a group exists only if at least one order produced its key.
      const [order] = parts as [SessionOrder];
      const Icon = ICONS[order.paymentMethod ?? ''] ?? CreditCard;
      // The set shows a customer once even if several orders of the group carry the same name.
      // Missing names are dropped first.
      const names = new Set(parts.map(({ customerName }) => customerName).filter(Boolean));
      // For orders 12 and 13 that both have `paymentId` 12, the line is headed #12 and this leaves
      // "#13", shown as "com #13". An order without a `paymentId` leaves nothing.
      const others = parts.filter((part) => part.id !== id).map((part) => `#${part.id}`);
      const together = others.length > 0 && `com ${others.join(', ')}`;
      return (
        <li key={id} className="flex items-center gap-3 px-4 py-2.5">
          <strong className="w-20 shrink-0">#{id}</strong>
          <div className="min-w-0 flex-1">
            <p className="truncate font-semibold">{[...names].join(', ') || 'Cliente Balcão'}</p>
            <p className="text-muted flex items-center gap-1.5 text-sm">
              <Icon aria-hidden className="size-4" />
              {[orderPaymentLabel(order), together, reasonUncounted(order)].filter(Boolean).join(' • ')}
            </p>
          </div>
          <p className="text-right">
            <strong className={cn('block', reasonUncounted(order) ? 'text-muted' : 'text-success')}>
              {formatCurrency(sumMoney(parts.map(totalMinusPaidOnline)))}
            </strong>
            <span className="text-muted text-sm">{formatTime(order.createdAt)}</span>
          </p>
        </li>
      );
    })}
  </ul>
);

/** Says why an order isn't included in the session's total. Undefined if it is included. */
function reasonUncounted({ status, paymentStatus }: SessionOrder): string | undefined {
  // Checked before the payment, so a cancelled order reads "Cancelado" even if it was paid.
  if (status === 'cancelled') return 'Cancelado';
  return paymentStatus === 'paid' ? undefined : 'Não pago';
}
