import { errorText, orThrow, useIpc } from '@renderer/lib';
import type { IpcClient } from '@renderer/lib/ipc';
import { toast } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';
import { useEffect, useEffectEvent, useState } from 'react';

import { complain, say } from '../../components/Menu/notices';
import { hasEdits, inOrder, type QuickEdits, useQuickEditStore } from './quick-edits';

/** Quick-edit mode with its "Salvar" and "Cancelar". */
export function useQuickEdits(reload: () => Promise<void>) {
  const { invoke } = useIpc();
  const hasPendingChanges = useQuickEditStore(hasEdits);
  const { discard, settle } = useQuickEditStore.getState();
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
      settle(sent);
      setQuickEditMode(hasEdits(useQuickEditStore.getState()));
      setSaved(true);
      say('Alterações salvas e sincronizadas!');
    } catch (error) {
      complain(errorText(error, 'Erro ao salvar alterações.'));
    } finally {
      setSaving(false);
    }
  }

  // A dish that only looks switched off here goes on selling everywhere.
  const onLeave = useEffectEvent(() => {
    if (!hasPendingChanges || saving) return;
    const action = { label: 'Salvar', onClick: () => void save() };
    toast.warning('O cardápio tem alterações que não foram salvas', { id: 'unsaved-menu', duration: 15_000, action });
  });
  useEffect(() => () => onLeave(), []);

  function cancel() {
    discard();
    setQuickEditMode(false);
    return reload();
  }

  return {
    hasPendingChanges,
    isQuickEditMode,
    saving,
    saved,
    save,
    start: () => setQuickEditMode(true),
    cancel,
  };
}

export type QuickEditing = ReturnType<typeof useQuickEdits>;

/** One after the other. Sending again what has passed changes nothing, so a failed save is simply repeated. */
async function sendEdits(invoke: IpcClient['invoke'], { pendingChanges, categoryOrder, productOrders }: QuickEdits) {
  const changes = [...pendingChanges].map(([id, edit]) => ({ id, ...edit }));
  if (changes.some(({ name }) => name?.trim() === '')) throw new Error('Há um produto sem nome.');
  if (changes.length > 0) {
    await orThrow(invoke(IpcChannel.MENU_BATCH_QUICK_UPDATE, changes));
  }
  if (categoryOrder) {
    const categories = await invoke(IpcChannel.MENU_GET_CATEGORIES);
    await orThrow(invoke(IpcChannel.MENU_REORDER_CATEGORIES, toSortOrders(categories, categoryOrder)));
  }
  for (const [categoryId, order] of productOrders) {
    const products = await invoke(IpcChannel.MENU_GET_PRODUCTS, categoryId);
    await orThrow(invoke(IpcChannel.MENU_REORDER_PRODUCTS, toSortOrders(products, order)));
  }
}

/** Of every row that is there now: one that came after the dragging stays where the page shows it. */
const toSortOrders = (rows: readonly { id: number }[], order: readonly number[]) =>
  inOrder(rows, order).map(({ id }, sortOrder) => ({ id, sortOrder }));
