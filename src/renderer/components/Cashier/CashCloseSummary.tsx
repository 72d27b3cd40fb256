import { formatCurrency, orToast, useIpc } from '@renderer/lib';
import { useMayManage } from '@renderer/lib/useMayManage';
import { Button, Dialog, Metric, Table, toast } from '@renderer/ui';
import type { CashCloseResult } from '@shared/channels/cash';
import { IpcChannel } from '@shared/types/ipc.types';
import { roundToCents, sumMoney } from '@shared/utils/money';
import { Printer } from 'lucide-react';
import { useRef } from 'react';

import { Total } from '../Orders/Amounts';
import { Difference } from './Difference';

interface CashCloseSummaryProps {
  closing: CashCloseResult;
  /** True in blind mode: the cashier sees only the counted sums, not the expected ones. */
  blind: boolean;
  onClose: () => void;
}

interface Comparison {
  method: string;
  expected: number;
  counted: number;
  difference: number;
}

export function CashCloseSummary({ closing, blind, onClose }: CashCloseSummaryProps) {
  const { invoke } = useIpc();
  const mayManage = useMayManage();
  const doneButton = useRef<HTMLButtonElement>(null);
  const { countedCash, countedCard, countedPix, totalExpected, difference, session } = closing;
  const counted = sumMoney([countedCash, countedCard, countedPix]);

  async function print() {
    const printed = await orToast(invoke(IpcChannel.CASH_PRINT, { sessionId: session.id }), 'Erro ao imprimir');
    if (printed) toast.success('Relatório enviado para a impressora!');
  }

  return (
    <Dialog
      title="Caixa Fechado"
      description="Fechamento registrado com sucesso"
      onClose={onClose}
      closeOnBackdrop={false}
      closeOnEscape={false}
      initialFocus={doneButton}
      footer={
        <>
          {!blind && mayManage && (
            <Button size="lg" icon={Printer} onClick={print}>
              Imprimir
            </Button>
          )}
          <Button ref={doneButton} size="lg" variant="primary" onClick={onClose}>
            Concluir
          </Button>
        </>
      }
    >
      {blind ? (
        <section aria-labelledby="counted-money">
          <h3 id="counted-money" className="mb-3 font-semibold">
            Valores Informados
          </h3>
          <div className="grid gap-3 sm:grid-cols-3">
            <Metric label="Dinheiro" value={formatCurrency(countedCash)} />
            <Metric label="Cartão" value={formatCurrency(countedCard)} />
            <Metric label="Pix" value={formatCurrency(countedPix)} />
          </div>
          <Total label="Total Informado" reais={counted} className="mt-4" />
        </section>
      ) : (
        <section aria-labelledby="counted-money">
          <h3 id="counted-money" className="mb-3 font-semibold">
            Conferência Detalhada
          </h3>
          <Table<Comparison>
            label="Conferência Detalhada"
            rows={[
              compare('Dinheiro', closing.expectedCash, countedCash),
              compare('Cartão', closing.expectedCard, countedCard),
              compare('Pix', closing.expectedPix, countedPix),
              { method: 'Total', expected: totalExpected, counted, difference },
            ]}
            rowKey={({ method }) => method}
            columns={[
              { key: 'method', header: 'Método', cell: ({ method }) => method, className: 'font-semibold' },
              { key: 'expected', header: 'Sistema', align: 'right', cell: (row) => formatCurrency(row.expected) },
              { key: 'counted', header: 'Contado', align: 'right', cell: (row) => formatCurrency(row.counted) },
              { key: 'difference', header: 'Dif.', align: 'right', cell: (row) => <Difference of={row.difference} /> },
            ]}
          />
        </section>
      )}
    </Dialog>
  );
}

const compare = (method: string, expected: number, counted: number): Comparison => ({
  method,
  expected,
  counted,
  difference: roundToCents(counted - expected),
});
