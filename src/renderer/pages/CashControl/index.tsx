/*
 * Puts the session list beside the details of one session and owns the selection that links them.
 * The selected id drives two requests, one for the totals and one for the orders, while the
 * history and the current session are loaded independently of it. After a reconciliation, the
 * history is reloaded along with the session, because the list shows the status and difference
 * too.
 */
import { NoSessionSelected } from '@renderer/components/Cashier/NoSessionSelected';
import { LoadedWithWarning } from '@renderer/components/shared/LoadedWithWarning';
import { useRequest } from '@renderer/lib';
import { IpcChannel } from '@shared/types/ipc.types';
import { useState } from 'react';

import { SessionDetails } from './components/SessionDetails';
import { SessionList } from './components/SessionList';

export function CashControlPage() {
  const history = useRequest(IpcChannel.CASH_HISTORY, []);
  const open = useRequest(IpcChannel.CASH_CURRENT, []).data?.session;
  const [chosen, setChosen] = useState<number>();
  // Until a session is picked, the page follows the open one. A pick then takes precedence, even
  // if another session is opened later. With neither, there is no id and `NoSessionSelected` is
  // shown.
  const sessionId = chosen ?? open?.id;
  const details = useRequest(IpcChannel.CASH_SESSION_DETAILS, sessionId ? [{ sessionId }] : null);
  const orders = useRequest(IpcChannel.CASH_SESSION_ORDERS, sessionId ? [{ sessionId }] : null);

  // Reloads totals and orders together, so that one isn't refreshed without the other.
  const reloadSession = () => Promise.all([details.reload(), orders.reload()]);
  function choose(id: number) {
    // Setting the id that is already shown would leave the request arguments as they are, so a
    // click on the selected session reloads it explicitly.
    if (id === sessionId) void reloadSession();
    else setChosen(id);
  }

  return (
    <div className="grid gap-5 lg:h-full lg:grid-cols-[21.5rem_minmax(0,1fr)]">
      <SessionList sessions={history} selected={sessionId} onSelect={choose} />
      <div className="border-line bg-surface relative min-w-0 rounded-lg border lg:overflow-y-auto">
        {sessionId ? (
          <LoadedWithWarning request={details} failure="Erro ao carregar detalhes da sessão">
            {(totals) => (
              <SessionDetails
                totals={totals}
                orders={orders}
                onReconciled={() => Promise.all([reloadSession(), history.reload()])}
              />
            )}
          </LoadedWithWarning>
        ) : (
          <NoSessionSelected />
        )}
      </div>
    </div>
  );
}
