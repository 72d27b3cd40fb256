import { useIpc, useRequest } from '@renderer/lib';
import { toast } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';
import { useEffect } from 'react';

const LIVE = { every: 30_000, reloadOn: ['tables:updated', 'comanda:bill_request'] } as const;

/** Loads all tables, and shows a toast when a waiter requests a table's bill. */
export function useTables(isEditing: boolean) {
  const { on } = useIpc();
  useEffect(
    () =>
      on('comanda:bill_request', ({ tableNumber, waiterName }) => {
        toast.info(`Mesa ${tableNumber}: Conta solicitada por ${waiterName || 'Garçom'}`);
      }),
    [on],
  );
  // While staff edit the floor map, the tables aren't loaded again, so that none of them moves.
  return useRequest(IpcChannel.TABLES_LIST, [], isEditing ? {} : LIVE);
}
