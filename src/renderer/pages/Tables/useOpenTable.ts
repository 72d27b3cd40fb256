import { useIpc } from '@renderer/lib';
import { toast } from '@renderer/ui';
import type { TableDetails } from '@shared/channels/tables';
import { IpcChannel } from '@shared/types/ipc.types';
import { useCallback, useRef, useState } from 'react';

/** The bill on the screen is only reloaded by `open`, so that no line moves while staff press it. */
export function useOpenTable() {
  const { invoke } = useIpc();
  const [table, setTable] = useState<TableDetails | null>(null);
  const lastRequest = useRef(0);

  const open = useCallback(
    async (id: number) => {
      const thisRequest = ++lastRequest.current;
      const details = await invoke(IpcChannel.TABLES_GET, id).catch(() => null);
      // Ignores the answer if staff have closed this table or opened another one before it arrived.
      if (thisRequest !== lastRequest.current) return;
      setTable(details);
      if (!details) toast.error('Erro ao carregar detalhes da mesa');
    },
    [invoke],
  );

  const close = useCallback(() => {
    lastRequest.current++;
    setTable(null);
  }, []);

  return { table, open, close };
}
