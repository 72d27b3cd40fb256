import { useIpc } from '@renderer/lib/ipc';
import { useNotificationStore } from '@renderer/stores/notification-store';
import { useTableCallStore } from '@renderer/stores/table-call-store';
import { toast } from '@renderer/ui';
import type { TableCallRequest } from '@shared/channels/tables';
import { useEffect } from 'react';
import { useNavigate } from 'react-router';

import { playTableChime } from './sounds';

/** Shows a toast and plays a chime when a guest at a table calls a waiter or asks for the bill. */
export function useTableCalls(): void {
  const { on } = useIpc();
  const navigate = useNavigate();

  useEffect(
    () =>
      on('table:call', (call) => {
        receive(call, () => void navigate(`/tables?table=${encodeURIComponent(call.tableNumber)}`));
      }),
    [on, navigate],
  );
  useEffect(
    () => on('tables:paid', ({ tableNumber }) => useTableCallStore.getState().acknowledgeByTable(tableNumber)),
    [on],
  );
}

function receive(call: TableCallRequest, openTable: () => void): void {
  const { tableNumber, reason, notes, paymentMethod, name } = call;
  const type = call.type === 'BILL' ? 'BILL' : 'WAITER';
  useTableCallStore.getState().addCall({ tableNumber, type, reason, notes, paymentMethod, name });

  const title = type === 'BILL' ? `🧾 Mesa ${tableNumber} pediu a Conta` : `🔔 Mesa ${tableNumber} chamando Garçom`;
  const wish = type === 'BILL' ? `Pagamento: ${paymentMethod || 'Cartão'}` : `Motivo: ${reason || 'Atendimento Geral'}`;
  const description = notes ? `${wish} • ${notes}` : wish;
  useNotificationStore.getState().addNotification({
    type: type === 'BILL' ? 'table_bill' : 'table_waiter',
    title,
    description,
    data: call,
  });

  void playTableChime();
  const popUp = type === 'BILL' ? toast.info : toast.warning;
  popUp(`${title}!`, {
    description,
    duration: 15_000,
    action: { label: type === 'BILL' ? 'Abrir Mesa' : 'Atender Mesa', onClick: openTable },
  });
}
