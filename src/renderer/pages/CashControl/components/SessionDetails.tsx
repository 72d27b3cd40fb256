import { SessionStatusBadge } from '@renderer/components/Cashier/SessionStatusBadge';
import { LoadedWithWarning } from '@renderer/components/shared/LoadedWithWarning';
import {
  cn,
  formatCurrency,
  formatShortDate,
  formatTime,
  orToast,
  parseDbDate,
  type RequestState,
  useIpc,
} from '@renderer/lib';
import { Button, IconButton, Metric, SegmentedControl, toast } from '@renderer/ui';
import type { SessionOrder, SessionTotals } from '@shared/channels/cash';
import { IpcChannel } from '@shared/types/ipc.types';
import { Printer, ShieldCheck } from 'lucide-react';
import { useState } from 'react';

import { Movements } from './Movements';
import { ReconcileModal } from './ReconcileModal';
import { SessionOrders } from './SessionOrders';

interface SessionDetailsProps {
  totals: SessionTotals;
  orders: RequestState<SessionOrder[]>;
  onReconciled: () => unknown;
}

const LISTS = [
  { value: 'movements', label: 'Movimentações' },
  { value: 'sales', label: 'Vendas Detalhadas' },
] as const;

const dayOfMonth = new Intl.DateTimeFormat('pt-BR', { day: '2-digit', month: 'long' });

export function SessionDetails({ totals, orders, onReconciled }: SessionDetailsProps) {
  const { invoke } = useIpc();
  const [list, setList] = useState<(typeof LISTS)[number]['value']>('movements');
  const [isReconciling, setIsReconciling] = useState(false);
  const { session, totalSales, expectedCash, totalExpected, movements } = totals;
  const openedAt = parseDbDate(session.openedAt);
  const isReconciled = session.reconciledAt !== null;

  async function print() {
    const request = invoke(IpcChannel.CASH_PRINT, { sessionId: session.id });
    if (await orToast(request, 'Erro ao imprimir')) toast.success('Relatório enviado para a impressora!');
  }

  return (
    <div className="@container space-y-5 p-5">
      <header className="flex flex-wrap items-start justify-between gap-3">
        <div className="min-w-0">
          <SessionStatusBadge status={session.status} reconciled={isReconciled} />
          <h2 className="mt-2 text-xl font-bold">Caixa de {openedAt && dayOfMonth.format(openedAt)}</h2>
          <p className="text-muted">
            Aberto às {formatTime(session.openedAt)} por {session.openedBy}
            {session.closedAt && ` • Fechado às ${formatTime(session.closedAt)} por ${session.closedBy}`}
          </p>
        </div>
        <div className="flex gap-2">
          {session.status === 'closed' && !isReconciled && (
            <Button variant="warning" icon={ShieldCheck} onClick={() => setIsReconciling(true)}>
              Conferir Caixa
            </Button>
          )}
          <IconButton icon={Printer} label="Imprimir relatório" variant="secondary" onClick={print} />
        </div>
      </header>

      {isReconciled && <AuditedPanel session={session} />}

      <div className="grid gap-3 *:p-3 @md:grid-cols-2 @3xl:grid-cols-4">
        <Metric label="Fundo Inicial" value={formatCurrency(session.initialFloat)} />
        <Metric label="Vendas Totais" value={formatCurrency(totalSales)} />
        <Metric label="Dinheiro em Espécie" value={formatCurrency(expectedCash)} />
        <Metric label="Saldo Total (Sistema)" value={formatCurrency(totalExpected)} className="tinted" />
      </div>

      <SegmentedControl label="O que mostrar" segments={LISTS} value={list} onChange={setList} />
      {list === 'movements' ? (
        <Movements movements={movements} />
      ) : (
        <LoadedWithWarning request={orders} failure="Erro ao carregar detalhes da sessão">
          {(sales) => <SessionOrders orders={sales} />}
        </LoadedWithWarning>
      )}

      {isReconciling && (
        <ReconcileModal
          totals={totals}
          onClose={() => setIsReconciling(false)}
          onReconciled={async () => {
            setIsReconciling(false);
            await onReconciled();
          }}
        />
      )}
    </div>
  );
}

function AuditedPanel({ session }: { session: SessionTotals['session'] }) {
  const { reconciledAt, reconciledBy, finalCash, finalCard, finalPix, finalDifference } = session;
  const difference = finalDifference ?? 0;
  return (
    <section className="tint-info tinted flex flex-wrap items-center gap-x-4 gap-y-2 rounded-lg border px-4 py-3">
      <ShieldCheck aria-hidden className="size-6 shrink-0" />
      <div className="min-w-0 flex-1 basis-60">
        <h3 className="font-bold">Caixa Auditado</h3>
        <p>
          Conferência finalizada em {formatShortDate(reconciledAt)} às {formatTime(reconciledAt)} por{' '}
          <strong>{reconciledBy}</strong>
        </p>
        {finalCash !== null && (
          <p>
            Din: {formatCurrency(finalCash)} · Car: {formatCurrency(finalCard ?? 0)} · Pix:{' '}
            {formatCurrency(finalPix ?? 0)}
          </p>
        )}
      </div>
      <p className="text-right">
        Diferença Auditada
        <strong className={cn('block text-xl', difference >= 0 ? 'text-success' : 'text-danger')}>
          {formatCurrency(difference)}
        </strong>
      </p>
    </section>
  );
}
