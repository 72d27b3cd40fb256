/*
 * Shows past cash sessions as a list of buttons, one of which can be marked as selected. The list
 * keeps no state: the request, the selected id and the callback arrive as props, and a click only
 * hands the session's id back through `onSelect`, so the highlight moves when the parent passes a
 * new `selected`. `LoadedWithWarning` receives the request and calls the inner function with the
 * loaded sessions, which become either a hint for an empty list or one `SessionButton` each.
 */
import { differenceColor } from '@renderer/components/Cashier/Difference';
import { SessionStatusBadge } from '@renderer/components/Cashier/SessionStatusBadge';
import { LoadedWithWarning } from '@renderer/components/shared/LoadedWithWarning';
import { cn, formatCurrency, formatDate, type RequestState } from '@renderer/lib';
import { tabPath } from '@renderer/pages/Settings/tab-path';
import { IconButton } from '@renderer/ui';
import type { PastCashSession } from '@shared/channels/cash';
import { Settings } from 'lucide-react';
import { useNavigate } from 'react-router';

interface SessionListProps {
  sessions: RequestState<PastCashSession[]>;
  /**
   * While this is undefined, no session id equals it, so no row is highlighted.
   */
  selected: number | undefined;
  onSelect: (sessionId: number) => void;
}

export function SessionList({ sessions, selected, onSelect }: SessionListProps) {
  const navigate = useNavigate();
  return (
    <section
      aria-labelledby="recent-sessions"
      className="border-line bg-surface flex min-h-0 flex-col rounded-lg border max-lg:max-h-80"
    >
      <header className="border-line flex items-center justify-between border-b py-1.5 pr-2 pl-4">
        <h2 id="recent-sessions" className="font-bold">
          Sessões Recentes
        </h2>
        <IconButton icon={Settings} label="Configurar Categorias" onClick={() => navigate(tabPath('Caixa'))} />
      </header>
      <div className="relative min-h-0 flex-1 overflow-y-auto p-2">
        <LoadedWithWarning request={sessions} failure="Erro ao carregar histórico">
          {(list) =>
            list.length === 0 ? (
              <p className="text-muted p-3">Nenhum caixa foi aberto ainda.</p>
            ) : (
              <ul className="space-y-1">
                {list.map((session) => (
                  <li key={session.id}>
                    <SessionButton
                      session={session}
                      isSelected={session.id === selected}
                      onClick={() => onSelect(session.id)}
                    />
                  </li>
                ))}
              </ul>
            )
          }
        </LoadedWithWarning>
      </div>
    </section>
  );
}

interface SessionButtonProps {
  session: PastCashSession;
  isSelected: boolean;
  onClick: () => void;
}

/**
 * The row with the amount appears only for closed sessions. An unselected button gets `undefined`
 * for `aria-current`, not false, so that React leaves the attribute out.
 */
function SessionButton({ session, isSelected, onClick }: SessionButtonProps) {
  const { id, status, openedAt, openedBy, isReconciled } = session;
  // Reconciling replaces the first result: with a `difference` of -5 and a `finalDifference` of 0,
  // the row shows -5 before and 0 afterwards. A missing value counts as 0, and a reconciled
  // session without a `finalDifference` does not fall back to `difference`.
  const difference = (isReconciled ? session.finalDifference : session.difference) ?? 0;
  return (
    <button
      type="button"
      aria-current={isSelected || undefined}
      onClick={onClick}
      className={cn(
        'w-full rounded-md border-l-4 border-transparent px-3 py-2.5 text-left hover:bg-sunken focus-visible:-outline-offset-3',
        isSelected && 'border-brand bg-brand/8 hover:bg-brand/8',
      )}
    >
      <span className="flex items-center justify-between gap-2">
        <strong>#{id}</strong>
        <SessionStatusBadge status={status} reconciled={isReconciled} />
      </span>
      <span className="mt-1 block">{formatDate(openedAt)}</span>
      <span className="text-muted block truncate text-sm">Operador: {openedBy}</span>
      {status === 'closed' && (
        <span className="mt-1 flex justify-between text-sm">
          <strong className={differenceColor(difference)}>{formatCurrency(difference)}</strong>
          <span className="text-muted">{isReconciled ? 'Auditado' : 'Pendente'}</span>
        </span>
      )}
    </button>
  );
}
