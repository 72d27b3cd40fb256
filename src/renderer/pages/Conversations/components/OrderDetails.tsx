/*
 * Draws the details block of a chat's order from the `order` it is given and keeps no state of its
 * own. `orderId` decides what staff can do: while it is null, the type selector is shown and the
 * address button works; after that, the selector is gone and the button is disabled. Choices go to
 * the parent through the two callbacks, and what appears here changes when the parent passes a new
 * `order`.
 */
import { formatCurrency, paymentMethodLabel } from '@renderer/lib';
import { Badge, SegmentedControl } from '@renderer/ui';
import { banknoteFor } from '@shared/utils/order-totals';
import { MapPin, Wallet } from 'lucide-react';

import { areaLine, streetLine } from '../address-lines';
import type { ChatOrder } from '../chat-order';

/**
 * `as const` keeps the values as literal types, and the parameter of `onChangeType` is derived
 * from them, so a new entry here also widens that callback. An order can also have the type
 * 'table', which has no segment: the control then gets null as its value.
 */
const ORDER_TYPES = [
  { value: 'delivery', label: 'Entrega' },
  { value: 'pickup', label: 'Retirada' },
] as const;

interface OrderDetailsProps {
  order: ChatOrder;
  onChangeType: (orderType: (typeof ORDER_TYPES)[number]['value']) => void;
  onOpenAddress: () => void;
}

/** Shows an order's type, address and payment method. Until it is placed, staff can change the type and the address. */
export function OrderDetails({ order, onChangeType, onOpenAddress }: OrderDetailsProps) {
  const { orderId, orderType, address, paymentMethod } = order;
  // Shown inside the payment box, so an order without a payment method shows no "Troco para" line,
  // whatever this returns.
  const note = banknoteFor(order);
  return (
    <section aria-labelledby="order-details" className="space-y-2 pt-1">
      <h3 id="order-details" className="text-muted text-xs font-bold uppercase">
        Detalhes do Pedido
      </h3>
      {orderId === null && (
        <SegmentedControl
          fullWidth
          label="Tipo do pedido"
          segments={ORDER_TYPES}
          value={orderType === 'table' ? null : orderType}
          onChange={(type) => type && onChangeType(type)}
        />
      )}
      <button
        type="button"
        disabled={orderId !== null}
        onClick={onOpenAddress}
        className="border-line-strong enabled:hover:bg-sunken flex w-full gap-2.5 rounded-md border px-3 py-2 text-left"
      >
        <MapPin aria-hidden className="text-brand mt-0.5 size-5 shrink-0" />
        {address ? (
          <span className="min-w-0 flex-1 wrap-anywhere">
            <span className="text-muted flex items-center justify-between text-sm">
              Entrega em
              <Badge className="h-5">{orderType === 'pickup' ? 'Retirada' : 'Entrega'}</Badge>
            </span>
            <span className="block leading-5 font-semibold">{streetLine(address)}</span>
            <span className="text-muted block text-sm">{areaLine(address)}</span>
          </span>
        ) : (
          'Selecionar endereço de entrega'
        )}
      </button>
      {paymentMethod && (
        <div className="border-line-strong flex gap-2.5 rounded-md border px-3 py-2">
          <Wallet aria-hidden className="text-brand mt-0.5 size-5 shrink-0" />
          <div>
            <p className="text-muted text-sm">Pagamento</p>
            <p className="font-semibold capitalize">{paymentMethodLabel(paymentMethod)}</p>
            {note && <p className="text-sm">Troco para: {formatCurrency(note)}</p>}
          </div>
        </div>
      )}
    </section>
  );
}
