/*
 * Lets staff type an amount in reais and an optional message, and passes the amount on in whole
 * cents. Only the two inputs are state; the cents, the limit check and the validity are derived
 * from them in each render, so they can't get out of step. While the proposal is being sent,
 * `sending` blocks the buttons.
 */
import { formatCurrency } from '@renderer/lib/format';
import { Button, Dialog, Field, Notice, NumberInput, TextArea, usePending } from '@renderer/ui';
import type { DisputeAlternative } from '@shared/utils/disputes';
import { roundToCents } from '@shared/utils/money';
import { Gift, HandCoins } from 'lucide-react';
import { useState } from 'react';

interface ProposalAmountModalProps {
  alternative: DisputeAlternative;
  /** The highest amount that may be offered, in cents. 0 if there is no limit. */
  maxAmountCents: number;
  onConfirm: (cents: number, message: string) => unknown;
  onClose: () => void;
}

/**
 * Asks staff for the amount of money, or the voucher's value, that they offer the customer instead of a cancellation.
 */
export function ProposalAmountModal({ alternative, maxAmountCents, onConfirm, onClose }: ProposalAmountModalProps) {
  // Null stands for an empty field. It counts as 0 cents, which is not a valid offer.
  const [amount, setAmount] = useState<number | null>(null);
  const [message, setMessage] = useState('');
  // The outer rounding removes floating-point errors: 19.99 * 100 gives 1998.9999999999998, which
  // becomes 1999.
  const cents = Math.round(roundToCents(amount ?? 0) * 100);
  // With a limit of 1590 cents, 15,90 is accepted and 15,91 is too much. A limit of 0 skips this
  // check.
  const isTooMuch = maxAmountCents > 0 && cents > maxAmountCents;
  const isValid = cents > 0 && !isTooMuch;
  // Changes only the icon and the title. Any other type is presented as a refund, and the amount
  // follows the same rules.
  const isBenefit = alternative.type === 'BENEFIT';
  const most = formatCurrency(maxAmountCents / 100);

  // Checks the validity again, so an invalid amount can't reach `onConfirm` however the form is
  // submitted. The result is returned so that `usePending` can follow the sending.
  const [sending, confirm] = usePending(() => {
    if (isValid) return onConfirm(cents, message.trim());
  });

  return (
    <Dialog
      size="sm"
      icon={isBenefit ? Gift : HandCoins}
      title={isBenefit ? 'Enviar Benefício (Voucher)' : 'Proposta de Reembolso'}
      description="Informe o valor que deseja oferecer ao cliente"
      onClose={onClose}
      onSubmit={confirm}
      busy={sending}
      footer={
        <>
          <Button onClick={onClose} disabled={sending}>
            Cancelar
          </Button>
          <Button type="submit" variant="primary" disabled={!isValid} loading={sending}>
            Confirmar Proposta
          </Button>
        </>
      }
    >
      <Notice>
        {maxAmountCents > 0 ? (
          <>
            Valor máximo permitido pelo iFood: <strong>{most}</strong>
          </>
        ) : (
          'Informe o valor da proposta de reembolso'
        )}
        <span className="block text-sm">Use vírgula como separador decimal. Ex: 15,90</span>
      </Notice>
      <Field
        label="Valor da Proposta (R$)"
        error={isTooMuch ? `Valor acima do permitido. Máximo: ${most}` : undefined}
        className="mt-4"
      >
        <NumberInput nullable size="lg" min={0} decimals={2} placeholder="0,00" value={amount} onChange={setAmount} />
      </Field>
      <Field label="Mensagem ao Cliente (Opcional)" className="mt-4">
        <TextArea
          rows={3}
          placeholder="Ex: Sentimos muito pelo inconveniente. Estamos enviando este reembolso como forma de compensação."
          value={message}
          onChange={setMessage}
        />
      </Field>
    </Dialog>
  );
}
