/*
 * Draws the details of one order: its timeline on top, then the lines and amounts beside cards for
 * customer, destination and payment. Everything is derived from the `order` prop on each render,
 * without state or effects. The parts receive that same object and leave its interpretation to
 * helpers, such as `timelineOf` for the steps and `formatAddress` for the place. Missing data
 * leads to a fallback text or an omitted row.
 */
import { Amount, Total } from '@renderer/components/Orders/Amounts';
import { formatCurrency, formatPhone, formatTime, orderPaymentLabel } from '@renderer/lib';
import { cn } from '@renderer/lib/cn';
import { Badge } from '@renderer/ui';
import type { Order } from '@shared/types/records';
import { banknoteFor, isMarketplace } from '@shared/utils/order-totals';
import { Check } from 'lucide-react';
import type { ReactNode } from 'react';

import { formatAddress, progressOf, type ShownOrder, subsidiesOf, timelineOf } from './order-details';
import { customerNameOf, MANUAL_SOURCE, orderTypeLabel, SOURCE_NAMES } from './order-labels';
import { OrderLines } from './OrderLines';

export function OrderSummary({ order }: { order: ShownOrder }) {
  const { notes, source } = order;
  // One inner list per benefit that has shares, so each of these gets its own row of badges.
  // Missing or unreadable details give an empty list and no rows. Inside a row, the party is the
  // key and has to be unique there.
  const subsidies = subsidiesOf(order.benefitsDetails);
  return (
    <div className="space-y-6">
      <Timeline order={order} />
      <div className="grid gap-x-8 gap-y-6 *:min-w-0 md:grid-cols-[3fr_2fr]">
        <section aria-labelledby="order-items">
          <Heading id="order-items">Itens do pedido</Heading>
          <OrderLines lines={order.items ?? []} source={source} />
          <Totals order={order} />
          {subsidies.map((shares, index) => (
            <p key={index} className="mt-3 flex flex-wrap gap-2">
              {shares.map(({ party, value }) => (
                <Badge key={party} tone="info">
                  SUBSÍDIO {party}: {formatCurrency(value)}
                </Badge>
              ))}
            </p>
          ))}
        </section>
        <div className="space-y-3">
          <CustomerCard order={order} />
          <DestinationCard order={order} />
          <PaymentCard order={order} />
          {notes && (
            <Fact title="Observações do Pedido:">
              <p className="wrap-break-word whitespace-pre-line italic">{notes}</p>
            </Fact>
          )}
        </div>
      </div>
      <p className="text-muted text-center text-sm">
        Pedido via {SOURCE_NAMES[source] ?? MANUAL_SOURCE}
        {isMarketplace(source) && ' API Integrada'}
      </p>
    </div>
  );
}

/**
 * The n steps share the width equally, so the first centre is 50/n percent from the left edge and
 * the last is as far from the right. With five steps, the line is inset by 10% on both sides, and
 * a progress of 1/4 colours it up to the second circle. Steps can be skipped: a pickup that was
 * created and is ready, but has no confirmation time, is coloured up to the third circle while the
 * second keeps its grey number.
 */
function Timeline({ order }: { order: Order }) {
  const steps = timelineOf(order);
  return (
    <section aria-labelledby="order-timeline">
      <Heading id="order-timeline">Linha do Tempo</Heading>
      <div className="relative mt-3">
        {/* The line that connects the steps, from the centre of the first to the centre of the last. */}
        <div
          className="bg-line absolute top-3.75 h-0.5"
          style={{ left: `${50 / steps.length}%`, right: `${50 / steps.length}%` }}
        >
          <div className="bg-success h-full" style={{ width: `${progressOf(steps) * 100}%` }} />
        </div>
        <ol className="relative flex">
          {steps.map(({ label, time, done }, index) => (
            <li key={label} className="flex flex-1 flex-col items-center text-center">
              <span
                className={cn(
                  'flex size-8 items-center justify-center rounded-full border-2 text-sm font-bold',
                  done ? 'border-success bg-success text-on-brand' : 'border-line-strong bg-surface text-muted',
                )}
              >
                {done ? <Check aria-hidden className="size-4.5" strokeWidth={3} /> : index + 1}
                {done && <span className="sr-only">Feito</span>}
              </span>
              <span className="mt-1 text-xs font-bold max-sm:text-[0.6875rem] max-sm:tracking-tight sm:uppercase">
                {label}
              </span>
              <span className="text-muted text-sm">{formatTime(time)}</span>
            </li>
          ))}
        </ol>
      </div>
    </section>
  );
}

/**
 * The rows only explain the amount: the total is read from the order, not summed up here. A
 * delivery shows its fee even at zero, as "Grátis", while other types show one only above zero.
 * The discount row needs `benefits` to be exactly 0, so with benefits of 10 and a discount of 10,
 * only the benefits appear.
 */
function Totals({ order }: { order: Order }) {
  const { subtotal, deliveryFee, additionalFees, benefits, discount, serviceFee, total, orderType } = order;
  return (
    <div className="border-line mt-2 space-y-1 border-t pt-3">
      <Amount label="Subtotal">{formatCurrency(subtotal)}</Amount>
      {(orderType === 'delivery' || deliveryFee > 0) && (
        <Amount label="Taxa de Entrega" className={deliveryFee > 0 ? undefined : 'text-success'}>
          {deliveryFee > 0 ? formatCurrency(deliveryFee) : 'Grátis'}
        </Amount>
      )}
      {serviceFee > 0 && <Amount label="Taxa de Serviço">{formatCurrency(serviceFee)}</Amount>}
      {additionalFees > 0 && <Amount label="Taxas Adicionais iFood">{formatCurrency(additionalFees)}</Amount>}
      {benefits > 0 && (
        <Amount label="Promoções/Cupons iFood" className="text-danger">
          - {formatCurrency(benefits)}
        </Amount>
      )}
      {discount > 0 && benefits === 0 && (
        <Amount label="Desconto" className="text-danger">
          - {formatCurrency(discount)}
        </Amount>
      )}
      <Total label="Total" reais={total} className="pt-2" />
    </div>
  );
}

function CustomerCard({ order }: { order: ShownOrder }) {
  const { source, customer, externalCustomerName, externalCustomerPhone, customerDocument } = order;
  // An iFood order takes name and phone from the external fields, even if a customer is linked.
  // Other sources take the phone from the linked customer alone, while the name may fall back to
  // the external one.
  const isIfood = source === 'ifood';
  const phone = isIfood ? externalCustomerPhone : customer?.phone;
  return (
    <Fact title="Cliente">
      <p className="font-semibold wrap-break-word">
        {(isIfood ? externalCustomerName : customerNameOf(order)) || 'Cliente'}
      </p>
      <p className="text-muted">{phone ? formatPhone(phone) : 'Sem telefone'}</p>
      {customerDocument && <Badge>CPF: {customerDocument}</Badge>}
    </Fact>
  );
}

function DestinationCard({ order }: { order: Order }) {
  const { orderType, addressSnapshot, deliveryObservations } = order;
  // `formatAddress` would answer a missing address with "Retirada ou Balcão", so that case is
  // decided here by order type. A pickup shows its own text even if an address is stored.
  const nowhere = orderType === 'delivery' ? 'Sem endereço' : 'Consumo Local';
  const place = addressSnapshot ? formatAddress(addressSnapshot) : nowhere;
  return (
    <Fact title="Tipo / Entrega">
      <p className="font-semibold uppercase">{orderTypeLabel(order)}</p>
      <p className="text-muted wrap-break-word">{orderType === 'pickup' ? 'Retirada no Balcão' : place}</p>
      {deliveryObservations && <p className="text-sm wrap-break-word italic">Obs: {deliveryObservations}</p>}
    </Fact>
  );
}

/**
 * A status other than `paid` gets the pending badge, even if part of the amount was paid online.
 */
function PaymentCard({ order }: { order: Order }) {
  const { paymentStatus, paidOnline } = order;
  const note = banknoteFor(order);
  return (
    <Fact
      title="Pagamento"
      mark={paymentStatus === 'paid' ? <Badge tone="success">Pago</Badge> : <Badge tone="warning">Pendente</Badge>}
    >
      <p className="font-semibold uppercase">{orderPaymentLabel(order)}</p>
      {paidOnline > 0 && <p className="text-muted">{formatCurrency(paidOnline)} pagos online</p>}
      <p className="text-muted">{note ? `Troco para ${formatCurrency(note)}` : 'Sem troco'}</p>
    </Fact>
  );
}

/**
 * The `id` has to match the `aria-labelledby` of the surrounding section, which gets its
 * accessible name from this heading.
 */
const Heading = ({ id, children }: { id: string; children: ReactNode }) => (
  <h3 id={id} className="font-bold">
    {children}
  </h3>
);

const Fact = ({ title, mark, children }: { title: string; mark?: ReactNode; children: ReactNode }) => (
  <section className="border-line rounded-lg border px-4 py-3">
    <div className="flex items-center justify-between gap-2">
      <h3 className="text-muted text-sm font-semibold">{title}</h3>
      {mark}
    </div>
    {children}
  </section>
);
