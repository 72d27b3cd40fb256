import { Difference, differenceColor } from '@renderer/components/Cashier/Difference';
import { LONGEST_PIN } from '@renderer/components/Cashier/PinPad';
import { cn, formatCurrency, orReason, useIpc } from '@renderer/lib';
import {
  Button,
  Cell,
  Dialog,
  Field,
  HeadCell,
  MoneyInput,
  TableFrame,
  TableHead,
  TableRow,
  TextArea,
  TextInput,
  toast,
  usePending,
} from '@renderer/ui';
import type { SessionTotals } from '@shared/channels/cash';
import { IpcChannel } from '@shared/types/ipc.types';
import { roundToCents, sumMoney } from '@shared/utils/money';
import { useState } from 'react';

interface ReconcileModalProps {
  totals: SessionTotals;
  onClose: () => void;
  onReconciled: () => unknown;
}

/** The dialog in which a manager confirms the final sums of a closed cash session. */
export function ReconcileModal({ totals, onClose, onReconciled }: ReconcileModalProps) {
  const { invoke } = useIpc();
  const { session, expectedCash, expectedCard, expectedPix, totalExpected } = totals;
  const [confirmed, setConfirmed] = useState({
    finalCash: session.countedCash ?? 0,
    finalCard: expectedCard,
    finalPix: expectedPix,
  });
  const [notes, setNotes] = useState(session.notes ?? '');
  const [pin, setPin] = useState('');
  const [saving, save] = usePending(reconcile);

  const rows = [
    { name: 'finalCash', method: 'Dinheiro', expected: expectedCash, counted: session.countedCash ?? 0 },
    { name: 'finalCard', method: 'Cartão', expected: expectedCard, counted: session.countedCard ?? 0 },
    { name: 'finalPix', method: 'Pix', expected: expectedPix, counted: session.countedPix ?? 0 },
  ] as const;
  const total = sumMoney(Object.values(confirmed));
  const difference = roundToCents(total - totalExpected);

  async function reconcile() {
    const request = invoke(IpcChannel.CASH_RECONCILE, { sessionId: session.id, pin, ...confirmed, notes });
    if (!(await orReason(request, 'Erro ao realizar conferência'))) return setPin('');
    toast.success('Caixa conferido com sucesso!');
    await onReconciled();
  }

  return (
    <Dialog
      size="lg"
      title="Conferência Gerencial"
      description="Auditoria de Fechamento de Caixa"
      onClose={onClose}
      onSubmit={save}
      busy={saving}
      footer={
        <Button type="submit" variant="primary" size="lg" loading={saving}>
          Finalizar Conferência
        </Button>
      }
    >
      <div className="space-y-4">
        <TableFrame label="Valores do caixa" className="**:[th,td]:px-3">
          <TableHead>
            <HeadCell>Método</HeadCell>
            <HeadCell align="right">Sistema</HeadCell>
            <HeadCell align="right">Op. Informou</HeadCell>
            <HeadCell align="right">Confirmado (Ger.)</HeadCell>
            <HeadCell align="right">Diferença</HeadCell>
          </TableHead>
          <tbody>
            {rows.map(({ name, method, expected, counted }) => (
              <TableRow key={name}>
                <Cell className="font-semibold">{method}</Cell>
                <Cell align="right">{formatCurrency(expected)}</Cell>
                <Cell align="right">{formatCurrency(counted)}</Cell>
                <Cell align="right">
                  <MoneyInput
                    aria-label={`${method} confirmado`}
                    value={confirmed[name]}
                    onChange={(reais) => setConfirmed((last) => ({ ...last, [name]: reais }))}
                    className="ml-auto w-36"
                  />
                </Cell>
                <Cell align="right">
                  <Difference of={roundToCents(confirmed[name] - expected)} />
                </Cell>
              </TableRow>
            ))}
          </tbody>
          <tfoot className="bg-sunken font-bold">
            <TableRow>
              <Cell>TOTAL</Cell>
              <Cell align="right">{formatCurrency(totalExpected)}</Cell>
              <Cell align="right">{formatCurrency(sumMoney(rows.map(({ counted }) => counted)))}</Cell>
              <Cell align="right">{formatCurrency(total)}</Cell>
              <Cell align="right">
                <Difference of={difference} />
              </Cell>
            </TableRow>
          </tfoot>
        </TableFrame>
        <Verdict difference={difference} />
        <div className="grid items-start gap-4 sm:grid-cols-[1fr_12rem]">
          <Field label="Observações da auditoria">
            <TextArea rows={2} value={notes} onChange={setNotes} placeholder="Observações..." />
          </Field>
          <Field label="PIN do gerente" required>
            <TextInput
              type="password"
              inputMode="numeric"
              autoComplete="off"
              value={pin}
              onChange={(typed) => setPin(typed.replace(/\D/g, '').slice(0, LONGEST_PIN))}
              size="lg"
            />
          </Field>
        </div>
      </div>
    </Dialog>
  );
}

function Verdict({ difference }: { difference: number }) {
  const amount = formatCurrency(Math.abs(difference));
  return (
    <output className="bg-sunken block rounded-lg px-4 py-3">
      <strong className={cn('block text-lg', differenceColor(difference))}>
        {difference === 0
          ? '✓ Caixa Exato — Sem diferenças'
          : `${difference > 0 ? 'Sobra' : 'Falta'} de ${amount} no total`}
      </strong>
      <span className="text-muted text-sm">
        A diferença considera todos os métodos de pagamento (dinheiro, cartão e Pix)
      </span>
    </output>
  );
}
