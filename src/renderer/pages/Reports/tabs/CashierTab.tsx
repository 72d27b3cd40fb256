/*
 * Displays the cashier check of a period: totals on top, then each register session, then the
 * payments by method. The amounts of a session arrive already calculated; only the sum received,
 * the number of closed sessions and each method's percentage are worked out here. Stored times are
 * converted for display at the very end, in one shared formatter.
 */
import { cn, formatCurrency, parseDbDate, paymentMethodLabel } from '@renderer/lib';
import { Badge, Card, Notice } from '@renderer/ui';
import type { CashierCheck, CheckedSession, SalesByMethod } from '@shared/channels/reports';
import { sumMoney } from '@shared/utils/money';
import { Ban, CircleDollarSign, Wallet } from 'lucide-react';

import { StatCard } from './shared';

/** The payments of a period, and how much cash was missing or left over each time the register was closed. */
export function CashierTab({ data: { payments, cancelled, sessions } }: { data: CashierCheck }) {
  // This sum is also what the percentages below are based on. If it is 0, each share is set to 0,
  // because 0 / 0 would show as "NaN%".
  const received = sumMoney(payments.map(({ total }) => total));
  // The card counts all sessions and names the closed ones in its description: three sessions with
  // one still open read "3" and "2 fechadas".
  const closed = sessions.filter(({ status }) => status === 'closed').length;
  return (
    <div className="space-y-5">
      <div className="grid gap-4 md:grid-cols-3">
        <StatCard title="Total Recebido" value={formatCurrency(received)} icon={CircleDollarSign} color="green" />
        <StatCard
          title="Cancelados no Período"
          value={formatCurrency(cancelled.total)}
          description={`${cancelled.count} pedidos`}
          icon={Ban}
          color="amber"
        />
        <StatCard
          title="Sessões de Caixa"
          value={sessions.length}
          description={`${closed} fechadas`}
          icon={Wallet}
          color="blue"
        />
      </div>
      {sessions.length > 0 ? (
        <Card title="Sessões de Caixa" description="Abertura, sangrias, suprimentos e conferência física" flush>
          <ul className="divide-line divide-y">
            {sessions.map((session) => (
              <Session key={session.id} session={session} />
            ))}
          </ul>
        </Card>
      ) : (
        <Notice tone="warning">
          Nenhuma sessão de caixa registrada neste período. Use a tela <strong>Pedidos</strong> no menu lateral para
          controlar abertura e fechamento.
        </Notice>
      )}
      <Card title="Recebimentos por Forma de Pagamento" flush>
        {payments.length === 0 && <p className="text-muted px-5 py-4">Nenhum recebimento neste período.</p>}
        <ul className="divide-line divide-y">
          {payments.map((payment) => (
            <Received key={payment.method} payment={payment} share={received ? (payment.total / received) * 100 : 0} />
          ))}
        </ul>
      </Card>
    </div>
  );
}

/**
 * Keyed by the session's `differenceStatus`. A status that is missing here would leave the label
 * empty.
 */
const DIFFERENCE_LABELS = { surplus: '↑ Sobra', shortage: '↓ Falta', exact: '✓ OK', pending: '— Aberto' };

/**
 * Amounts are fractions, so anything below one cent counts as exact: 0.004 is green like 0. A
 * surplus of 12.5 gets the info colour, a shortage of −3 the danger colour, and null, when there
 * is no difference yet, stays muted.
 */
function differenceColor(difference: number | null): string {
  if (difference === null) return 'text-muted';
  if (Math.abs(difference) < 0.01) return 'text-success';
  return difference > 0 ? 'text-info' : 'text-danger';
}

/**
 * One register session. Expected and counted cash appear only once it is closed. The label comes
 * from `differenceStatus` but the colour from `difference`, so both must describe the same result.
 * The amount is shown without its sign, because the label already says whether cash is left over
 * or missing. Refunds are a part of the cash-outs, not an addition to them, and are therefore
 * mentioned only inside that amount.
 */
function Session({ session }: { session: CheckedSession }) {
  const { status, opened_by, closed_by, difference } = session;
  return (
    <li className="flex flex-wrap items-center gap-x-6 gap-y-3 px-5 py-4">
      <div className="min-w-0 flex-1 basis-80 space-y-1">
        <p className="flex flex-wrap items-center gap-2">
          {status === 'open' ? <Badge tone="warning">● Em aberto</Badge> : <Badge>✓ Fechado</Badge>}
          <strong>{opened_by}</strong>
          {closed_by && closed_by !== opened_by && <span className="text-muted">→ fechado por {closed_by}</span>}
        </p>
        <p className="text-muted text-sm">
          Aberto: {formatMoment(session.opened_at)}
          {session.closed_at && ` • Fechado: ${formatMoment(session.closed_at)}`}
        </p>
        <p className="flex flex-wrap gap-x-4 text-sm">
          <span>Fundo: {formatCurrency(session.initial_float)}</span>
          {session.total_cashouts > 0 && (
            <span className="text-danger">
              Sangrias: −{formatCurrency(session.total_cashouts)}
              {session.total_refunds > 0 && ` (sendo ${formatCurrency(session.total_refunds)} em cartão, Pix ou app)`}
            </span>
          )}
          {session.total_cashin > 0 && (
            <span className="text-info">Suprimentos: +{formatCurrency(session.total_cashin)}</span>
          )}
        </p>
        {session.notes && <p className="text-muted text-sm italic">"{session.notes}"</p>}
      </div>
      {status === 'closed' && (
        <div className="text-right max-sm:w-full">
          <p className="text-muted text-sm">Esperado: {formatCurrency(session.expected_cash)}</p>
          <p className="text-muted text-sm">Contado: {formatCurrency(session.counted_cash ?? 0)}</p>
          <p className={cn('text-lg font-bold', differenceColor(difference))}>
            {DIFFERENCE_LABELS[session.differenceStatus]} {difference !== null && formatCurrency(Math.abs(difference))}
          </p>
        </div>
      )}
    </li>
  );
}

/**
 * `share` is a percentage from the parent, rounded here: 100 of 300 is 33.33 and shows as "33%".
 * As each row is rounded by itself, the rows needn't add up to 100: three equal payments show 33%
 * each.
 */
const Received = ({ payment: { method, total, count }, share }: { payment: SalesByMethod; share: number }) => (
  <li className="flex items-center justify-between gap-4 px-5 py-3">
    <span className="flex flex-wrap items-center gap-3">
      <Badge tone="brand">{paymentMethodLabel(method)}</Badge>
      <span className="text-muted text-sm">{count} transações</span>
    </span>
    <span className="text-right">
      <strong className="block">{formatCurrency(total)}</strong>
      <span className="text-muted text-sm">{Math.round(share)}%</span>
    </span>
  </li>
);

/**
 * Created once for all rows, because building a formatter costs far more than using it.
 */
const moment = new Intl.DateTimeFormat('pt-BR', { dateStyle: 'short', timeStyle: 'medium' });

/** Formats a stored time as "25/12/2026, 18:30:07". */
function formatMoment(stored: string): string {
  // Without a date, the result is empty text. Passing the missing value to `format` would print
  // the current time or a day around 1970 instead.
  const date = parseDbDate(stored);
  return date ? moment.format(date) : '';
}
