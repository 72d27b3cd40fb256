import { orToast, useIpc } from '@renderer/lib';
import { toast } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';
import { useState } from 'react';

import type { Positions } from './floor-plan';

/** Holds the tables' new positions while staff edit the floor map. Only `save` stores them. */
export function useFloorLayout() {
  const { invoke } = useIpc();
  const [moved, setMoved] = useState<Positions | null>(null);

  async function save(): Promise<boolean> {
    for (const [id, position] of Object.entries(moved ?? {})) {
      const change = { id: Number(id), ...position };
      if (!(await orToast(invoke(IpcChannel.TABLES_UPDATE, change), 'Erro ao salvar posições'))) return false;
    }
    toast.success('Layout do mapa salvo com sucesso!');
    return true;
  }

  return {
    moved: moved ?? {},
    isEditing: moved !== null,
    hasChanged: moved !== null && Object.keys(moved).length > 0,
    start: () => setMoved({}),
    leave: () => setMoved(null),
    move: (positions: Positions) => setMoved((earlier) => ({ ...earlier, ...positions })),
    save,
  };
}
