import { usePending } from '@renderer/ui';
import type { EntryChange } from '@shared/utils/changes';
import { useState } from 'react';

/** The actions for a list of coupons or notices, and the draft of a new one. */
export function usePromotions<Promotion extends { id: string; active: boolean }, Draft>(
  emptyDraft: Draft,
  onSave: (change: EntryChange<Promotion>) => Promise<boolean>,
) {
  const [isOpen, setIsOpen] = useState(false);
  const [draft, setDraft] = useState(emptyDraft);
  const [saving, save] = usePending((change: { id: string; active?: boolean; removed?: true }) =>
    onSave(change as EntryChange<Promotion>),
  );

  async function add(promotion: Promotion) {
    if (!(await onSave(promotion as EntryChange<Promotion>))) return;
    setIsOpen(false);
    setDraft(emptyDraft);
  }

  return {
    open: () => setIsOpen(true),
    /** The props of the dialog for a new entry, or false while it is closed. Closing the dialog keeps the draft. */
    dialog: isOpen && {
      draft,
      onChange: (change: Partial<Draft>) => setDraft((last) => ({ ...last, ...change })),
      onClose: () => setIsOpen(false),
    },
    add,
    actionsOf: ({ id, active }: Promotion) => ({
      disabled: saving,
      onSwitch: () => save({ id, active: !active }),
      onRemove: () => save({ id, removed: true }),
    }),
  };
}
