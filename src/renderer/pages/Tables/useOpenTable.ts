import { useIpc } from '@renderer/lib';
import { toast } from '@renderer/ui';
import type { TableDetails } from '@shared/channels/tables';
import { IpcChannel } from '@shared/types/ipc.types';
import { useCallback, useRef, useState } from 'react';

/**
 * The table whose bill is on the screen. It stays as it was read until it is opened again: no line moves under the
 * finger of whoever is paying.
 */
export function useOpenTable() {
  const { invoke } = useIpc();
  const [table, setTable] = useState<TableDetails | null>(null);
  const turn = useRef(0);

  const open = useCallback(
    async (id: number) => {
      const asked = ++turn.current;
      const details = await invoke(IpcChannel.TABLES_GET, id).catch(() => null);
      // Somebody was quicker with another table.
      if (asked !== turn.current) return;
      setTable(details);
      if (!details) toast.error('Erro ao carregar detalhes da mesa');
    },
    [invoke],
  );

  const close = useCallback(() => {
    turn.current++;
    setTable(null);
  }, []);

  return { table, open, close };
}
