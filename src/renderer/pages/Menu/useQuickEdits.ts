import { errorText, isFailure, useIpc } from '@renderer/lib';
import type { IpcClient } from '@renderer/lib/ipc';
import { toast } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';
import type { Outcome } from '@shared/types/outcome';
import { useEffect, useState } from 'react';

import { hasEdits, type QuickEdits, useQuickEditStore } from './quick-edits';

/** Quick-edit mode with its "Salvar" and "Cancelar". */
export function useQuickEdits(reload: () => Promise<void>) {
  const { invoke } = useIpc();
  const edits = useQuickEditStore();
  const hasPendingChanges = hasEdits(edits);
  const [isQuickEditMode, setQuickEditMode] = useState(hasPendingChanges);
  const [saving, setSaving] = useState(false);
  const [saved, setSaved] = useState(false);
  useEffect(() => {
    if (!saved) return;
    const timer = setTimeout(() => setSaved(false), 2000);
    return () => clearTimeout(timer);
  }, [saved]);

  async function save() {
    const sent = useQuickEditStore.getState();
    setSaving(true);
    try {
      await sendEdits(invoke, sent);
      // The stored values come first: between them and the pending ones the old ones would flash up.
      await reload();
      edits.settle(sent);
      setQuickEditMode(hasEdits(useQuickEditStore.getState()));
      setSaved(true);
      toast.success('Alterações salvas e sincronizadas!');
    } catch (error) {
      toast.error(errorText(error, 'Erro ao salvar alterações.'));
    } finally {
      setSaving(false);
    }
  }

  function discard() {
    edits.discard();
    setQuickEditMode(false);
    return reload();
  }

  return {
    edits,
    hasPendingChanges,
    isQuickEditMode,
    saving,
    saved,
    save,
    start: () => setQuickEditMode(true),
    discard,
  };
}

export type QuickEditing = ReturnType<typeof useQuickEdits>;

/** One after the other. Sending again what has passed changes nothing, so a failed save is simply repeated. */
async function sendEdits(invoke: IpcClient['invoke'], { pendingChanges, categoryOrder, productOrders }: QuickEdits) {
  const changes = [...pendingChanges].map(([id, edit]) => ({ id, ...edit }));
  if (changes.some(({ name }) => name?.trim() === '')) throw new Error('Há um produto sem nome.');
  if (changes.length > 0) {
    await accepted(
      invoke(IpcChannel.MENU_BATCH_QUICK_UPDATE, changes),
      'Erro ao atualizar dados rápidos dos produtos.',
    );
  }
  if (categoryOrder) {
    await accepted(
      invoke(IpcChannel.MENU_REORDER_CATEGORIES, toSortOrders(categoryOrder)),
      'Erro ao salvar reordenação de categorias.',
    );
  }
  for (const order of productOrders.values()) {
    await accepted(
      invoke(IpcChannel.MENU_REORDER_PRODUCTS, toSortOrders(order)),
      'Erro ao salvar reordenação de produtos.',
    );
  }
}

const toSortOrders = (order: readonly number[]) => order.map((id, sortOrder) => ({ id, sortOrder }));

async function accepted(request: Promise<Outcome>, fallback: string) {
  const answer = await request;
  if (isFailure(answer)) throw new Error(answer.error || fallback);
}
