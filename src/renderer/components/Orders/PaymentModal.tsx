import { formatCurrency, formatQuantity } from '@renderer/lib';
import { markAsMoved } from '@renderer/lib/stray-press';
import { Button, Dialog, RadioGroup, SegmentedControl, toast, usePending } from '@renderer/ui';
import type { OrderType, PaymentStatus } from '@shared/types/values';
import { roundToCents } from '@shared/utils/money';
import { amountDue, totalMinusPaidOnline } from '@shared/utils/order-totals';
import { paymentMethodCode, type PaymentMethodOption } from '@shared/utils/payment-methods';
import { serviceFeeOn } from '@shared/utils/table-bill';
import { useCallback, useRef, useState } from 'react';

import { Amount, AmountField, Due, ServiceFee } from './Amounts';
import { PAYMENT_METHODS } from './payment-methods';

interface PaymentDefaults {
  paymentMethod?: string | null;
  discount?: number | null;
  /** The amount in cash that the customer will hand over, if they need change. */
  changeFor?: number | null;
}

interface BillItem {
  productName: string;
  quantity: number;
  unitPrice: number;
  /** The price of the whole line. Set it if the line has extras that `unitPrice` doesn't include. */
  amount?: number;
}

export interface Bill extends PaymentDefaults {
  /**
   * The table's number, or "Balcão", "Retirada" or "Entrega". For these three, the service fee isn't preselected.
   */
  number: number | string;
  orders: (PaymentDefaults & { items: BillItem[] })[];
  /** The price of all goods, before fees and discount. */
  totalAmount: number;
  /** The part that the customer has already paid online to the marketplace. */
  paidOnline?: number;
  /** Preselects "already paid" or "pays later". Only used for deliveries and pickups. */
  paymentStatus?: PaymentStatus | null;
}

export interface CloseBillResult {
  paymentMethod: string;
  discount: number;
  serviceFee: number;
  /** The amount in cash that the customer hands over, if it is more than the bill. Otherwise null. */
  changeFor: number | null;
  paymentStatus: PaymentStatus;
}

export interface PaymentModalProps {
  bill: Bill;
  mode?: 'closeBill' | 'receive';
  orderType?: OrderType | null;
  /** Added to the bill only if `orderType` is "delivery". */
  deliveryFee?: number;
  serviceFeePercent?: number;
  onClose: () => void;
  /**
   * Records the payment and closes the dialog. The buttons are disabled until the returned promise settles, so that a
   * double click doesn't pay twice.
   */
  onConfirm: (payment: CloseBillResult) => unknown;
}

const TEXTS = {
  closeBill: { title: 'Fechar Conta', confirm: 'Finalizar' },
  receive: { title: 'Receber Pagamento', confirm: 'Confirmar Recebimento' },
};

const paymentTimes = (handOver: string) =>
  [
    { value: 'pending', label: `Pagar na ${handOver}` },
    { value: 'paid', label: 'Já Pago no Balcão' },
  ] as const;

/** The dialog that asks for the payment method, discount and cash received. `onConfirm` then records the payment. */
export function PaymentModal({
  bill,
  mode = 'closeBill',
  orderType,
  deliveryFee = 0,
  serviceFeePercent = 0,
  onClose,
  onConfirm,
}: PaymentModalProps) {
  const isDelivery = orderType === 'delivery';
  const canPayLater = isDelivery || orderType === 'pickup';
  const isCounter = ['Retirada', 'Balcão', 'Entrega'].includes(String(bill.number));
  const [firstOrder] = bill.orders;

  const [method, setMethod] = useState(paymentMethodCode(bill.paymentMethod || firstOrder?.paymentMethod || 'cash'));
  const [paymentStatus, setPaymentStatus] = useState<PaymentStatus>(
    canPayLater && bill.paymentStatus !== 'paid' ? 'pending' : 'paid',
  );
  const [discount, setDiscount] = useState(roundToCents(bill.discount ?? firstOrder?.discount ?? 0));
  const [chargesService, setChargesService] = useState(serviceFeePercent > 0 && !isCounter);
  const [received, setReceived] = useState((bill.changeFor ?? firstOrder?.changeFor) || null);

  const receivedField = useRef<HTMLInputElement>(null);
  const focusReceived = useCallback((field: HTMLInputElement | null) => {
    receivedField.current = field;
    field?.focus();
  }, []);

  const charges = {
    deliveryFee: isDelivery ? deliveryFee : 0,
    serviceFee: chargesService ? serviceFeeOn(bill.totalAmount, { percent: serviceFeePercent, discount }) : 0,
    discount,
  };
  const { paidOnline = 0 } = bill;
  const due = totalMinusPaidOnline({ total: amountDue(bill.totalAmount, charges), paidOnline });
  const note = method === 'cash' ? received : null;

  // Null if this dialog has no button for the order's payment method, as when the customer has paid through iFood.
  const chosenMethod = PAYMENT_METHODS.find(({ value }) => value === method)?.value ?? null;

  const [sending, confirm] = usePending(() => {
    if (paymentStatus === 'paid' && !chosenMethod) return toast.invalid('Escolha a forma de pagamento');
    return onConfirm({
      paymentMethod: method,
      discount,
      serviceFee: charges.serviceFee,
      changeFor: note && note > due ? note : null,
      paymentStatus,
    });
  });

  function chooseMethod(chosen: PaymentMethodOption) {
    setMethod(chosen);
    if (chosen !== 'cash') setReceived(null);
  }

  return (
    <Dialog
      size="lg"
      title={TEXTS[mode].title}
      description={`${describe(bill.number)} • ${bill.orders.length} pedido(s)`}
      onClose={onClose}
      onSubmit={confirm}
      busy={sending}
      initialFocus={receivedField}
      footer={
        <>
          <Due reais={due} received={note} />
          <Button size="lg" onClick={onClose} disabled={sending} className="max-sm:hidden">
            Cancelar
          </Button>
          <Button ref={markAsMoved} size="lg" variant="success" type="submit" loading={sending}>
            {TEXTS[mode].confirm}
          </Button>
        </>
      }
    >
      <div className="grid gap-6 *:min-w-0 sm:grid-cols-[5fr_6fr]">
        <section aria-labelledby="bill-items" className="max-sm:order-last">
          <h3 id="bill-items" className="font-semibold">
            Itens do Pedido
          </h3>
          <ul className="divide-line mt-1 divide-y">
            {bill.orders.flatMap(({ items }, order) =>
              items.map((item, index) => <BillLine key={`${order}-${index}`} item={item} />),
            )}
          </ul>
        </section>

        <section aria-label="Resumo e pagamento" className="space-y-4">
          {canPayLater && (
            <SegmentedControl
              fullWidth
              label="Quando é pago"
              segments={paymentTimes(isDelivery ? 'Entrega' : 'Retirada')}
              value={paymentStatus}
              onChange={setPaymentStatus}
              className="max-sm:*:px-1 max-sm:*:text-sm"
            />
          )}
          {/* These buttons are above the amounts, so that they don't move when the field for cash appears below. */}
          <RadioGroup
            label="Forma de Pagamento"
            columns={2}
            options={PAYMENT_METHODS}
            value={chosenMethod}
            onChange={chooseMethod}
          />
          <div className="bg-sunken space-y-2 rounded-lg p-4">
            <Amount label="Subtotal">{formatCurrency(bill.totalAmount)}</Amount>
            {charges.deliveryFee > 0 && <Amount label="Taxa de Entrega">{formatCurrency(charges.deliveryFee)}</Amount>}
            {serviceFeePercent > 0 && (
              <ServiceFee
                percent={serviceFeePercent}
                reais={charges.serviceFee}
                isCharged={chargesService}
                onChange={setChargesService}
                disabled={isCounter}
              />
            )}
            <AmountField label="Desconto" value={discount || null} onChange={(amount) => setDiscount(amount ?? 0)} />
            {paidOnline > 0 && <Amount label="Já pago online">− {formatCurrency(paidOnline)}</Amount>}
            {method === 'cash' && (
              <AmountField ref={focusReceived} label="Valor Recebido" value={received} onChange={setReceived} />
            )}
          </div>
        </section>
      </div>
    </Dialog>
  );
}

function describe(number: number | string): string {
  if (number === 'Entrega') return 'Pedido de Entrega 🛵';
  if (number === 'Retirada' || number === 'Balcão') return `Balcão / ${number}`;
  return `Mesa ${number}`;
}

function BillLine({ item: { productName, quantity, unitPrice, amount = unitPrice * quantity } }: { item: BillItem }) {
  return (
    <li className="flex justify-between gap-3 py-2">
      <div className="min-w-0">
        <p className="wrap-break-word">
          {formatQuantity(quantity)}x {productName}
        </p>
        <p className="text-muted text-sm">Unitário: {formatCurrency(unitPrice)}</p>
      </div>
      <span className="font-semibold whitespace-nowrap">{formatCurrency(amount)}</span>
    </li>
  );
}
