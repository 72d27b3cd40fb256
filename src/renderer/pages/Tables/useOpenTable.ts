import { useIpc } from '@renderer/lib';
import { toast } from '@renderer/ui';
import type { TableDetails } from '@shared/channels/tables';
import { IpcChannel } from '@shared/types/ipc.types';
import { useCallback, useRef, useState } from 'react';

/**
 * Loads the bill of the table that staff open. It never reloads by itself, so that lines don't move while staff press
 * them.
 */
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
