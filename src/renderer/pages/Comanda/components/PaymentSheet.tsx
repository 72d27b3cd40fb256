import { formatMoney, roundToCents } from '@shared/utils/money';
import { amountDue } from '@shared/utils/order-totals';
import { PAYMENT_METHOD_OPTIONS, type PaymentMethodOption } from '@shared/utils/payment-methods';
import { serviceFeeOn } from '@shared/utils/table-bill';
import type { WaiterPayment, WaiterTableDetails } from '@shared/waiter-api';
import { useState } from 'react';

import { Button } from './Button';
import { ConnectionBar } from './ConnectionBar';
import { MoneyField } from './MoneyField';
import { NoticeBar } from './NoticeBar';

export type Payment = Required<Pick<WaiterPayment, 'paymentMethod' | 'discount' | 'serviceFee' | 'billTotal'>>;

interface PaymentSheetProps {
  table: WaiterTableDetails;
  /** Sends the payment. Until the promise settles, the button "Finalizar" ignores presses. */
  onConfirm: (payment: Payment, change: number) => Promise<void>;
  onClose: () => void;
}

const openSheet = (sheet: HTMLDialogElement | null) => sheet?.showModal();

/** The dialog for closing a table's bill, at the lower edge of the screen. It hands the payment to `onConfirm`. */
export function PaymentSheet({ table, onConfirm, onClose }: PaymentSheetProps) {
  const { number, orders, totalAmount, serviceFeePercent } = table;
  const [paymentMethod, setPaymentMethod] = useState<PaymentMethodOption>('cash');
  const [discount, setDiscount] = useState(0);
  const [chargesService, setChargesService] = useState(serviceFeePercent > 0);
  const [received, setReceived] = useState(0);

  const serviceFee = chargesService ? serviceFeeOn(totalAmount, { percent: serviceFeePercent, discount }) : 0;
  const due = amountDue(totalAmount, { deliveryFee: 0, serviceFee, discount });
  const change = paymentMethod === 'cash' && received ? roundToCents(received - due) : 0;

  return (
    <dialog
      ref={openSheet}
      aria-labelledby="payment-title"
      onClose={onClose}
      // A press beside the sheet closes it, and so does the phone's back key.
      closedby="any"
      className="bg-surface text-ink backdrop:bg-backdrop fixed mx-auto mt-auto mb-0 max-h-[92dvh] w-full max-w-2xl overflow-y-auto rounded-t-xl"
    >
      {/* The page behind shows these two bars as well, but the sheet's backdrop covers them. */}
      <ConnectionBar className="mt-3" />
      <NoticeBar />
      <div className="space-y-4 p-4">
        <header>
          <h2 id="payment-title" className="text-xl font-bold">
            Fechar Conta
          </h2>
          <p className="text-muted">
            Mesa {number} • {orders.length} pedido(s)
          </p>
        </header>

        <fieldset aria-label="Forma de Pagamento" className="grid grid-cols-2 gap-2">
          {PAYMENT_METHOD_OPTIONS.map(({ code, label }) => (
            <label
              key={code}
              className="border-line-strong has-checked:border-brand has-checked:bg-brand has-checked:text-on-brand has-focus-visible:outline-focus flex h-14 items-center justify-center rounded-lg border text-lg font-semibold has-focus-visible:outline-3"
            >
              <input
                type="radio"
                name="method"
                checked={code === paymentMethod}
                onChange={() => setPaymentMethod(code)}
                className="sr-only"
              />
              {label}
            </label>
          ))}
        </fieldset>

        <dl className="space-y-1">
          <div className="flex min-h-9 items-center justify-between">
            <dt>Subtotal</dt>
            <dd className="font-semibold">{formatMoney(totalAmount)}</dd>
          </div>
          {serviceFeePercent > 0 && (
            <div className="flex min-h-12 items-center justify-between">
              <dt>
                <label className="flex min-h-12 items-center gap-3">
                  <input
                    type="checkbox"
                    checked={chargesService}
                    onChange={({ target }) => setChargesService(target.checked)}
                    className="accent-brand size-6"
                  />
                  Serviço ({serviceFeePercent}%)
                </label>
              </dt>
              <dd className="font-semibold">{formatMoney(serviceFee)}</dd>
            </div>
          )}
        </dl>
        <MoneyField label="Desconto" value={discount} onChange={setDiscount} />
        {paymentMethod === 'cash' && <MoneyField label="Valor Recebido" value={received} onChange={setReceived} />}
      </div>
      {/* Sticky only in tall windows: while the phone's keyboard is open, a sticky footer would cover the field that
          staff are typing in. */}
      <footer className="bg-surface border-line bottom-0 grid grid-cols-2 gap-3 border-t p-3 [@media(min-height:30rem)]:sticky">
        <dl className="col-span-2 px-1">
          <Sum label="Total a Pagar" reais={due} />
          {change > 0 && <Sum label="Troco a devolver" reais={change} className="text-success" />}
          {change < 0 && <Sum label="Faltam" reais={-change} className="text-danger" />}
        </dl>
        <Button onPress={onClose}>Cancelar</Button>
        <Button
          look="money"
          onPress={() => onConfirm({ paymentMethod, discount, serviceFee, billTotal: totalAmount }, change)}
        >
          Finalizar
        </Button>
      </footer>
    </dialog>
  );
}

const Sum = ({ label, reais, className = '' }: { label: string; reais: number; className?: string }) => (
  <div className={`flex items-baseline justify-between gap-3 ${className}`}>
    <dt className="font-semibold">{label}</dt>
    <dd className="text-2xl font-bold whitespace-nowrap">{formatMoney(reais)}</dd>
  </div>
);
