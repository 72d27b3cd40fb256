import { errorText, orThrow, useIpc } from '@renderer/lib';
import type { IpcClient } from '@renderer/lib/ipc';
import { toast } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';
import { useEffect, useEffectEvent, useState } from 'react';

import { showError, showSuccess } from '../../components/Menu/notices';
import { hasEdits, inOrder, type QuickEdits, useQuickEditStore } from './quick-edits';

/**
 * The menu page's quick-edit mode: staff edit many products directly in the list, and then save all changes at once.
 */
export function useQuickEdits(reload: () => Promise<void>) {
  const { invoke } = useIpc();
  const hasPendingChanges = useQuickEditStore(hasEdits);
  const { discard, forgetSaved } = useQuickEditStore.getState();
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
      // Reload before `forgetSaved`. Otherwise, the page would show the old values for a moment.
      await reload();
      forgetSaved(sent);
      setQuickEditMode(hasEdits(useQuickEditStore.getState()));
      setSaved(true);
      showSuccess('Alterações salvas e sincronizadas!');
    } catch (error) {
      showError(errorText(error, 'Erro ao salvar alterações.'));
    } finally {
      setSaving(false);
    }
  }

  // Warn staff who leave the page without saving, because a dish that they have switched off would still be on sale.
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

/**
 * Sends the edits in several requests. If one fails, staff can simply save everything again, because sending a change
 * twice does no harm.
 */
async function sendEdits(invoke: IpcClient['invoke'], { pendingChanges, categoryOrder, productOrders }: QuickEdits) {
  const changes = [...pendingChanges].map(([id, edit]) => ({ id, ...edit }));
  if (changes.some(({ name }) => name?.trim() === ''))
    throw new Error('Há um produto sem nome. Preencha o nome antes de salvar.');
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

/** Numbers the rows in the order that staff dragged them into. Rows added since then come last. */
const toSortOrders = (rows: readonly { id: number }[], order: readonly number[]) =>
  inOrder(rows, order).map(({ id }, sortOrder) => ({ id, sortOrder }));
