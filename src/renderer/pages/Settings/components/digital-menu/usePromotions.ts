import { usePending } from '@renderer/ui';
import type { EntryChange } from '@shared/utils/changes';
import { useState } from 'react';

/** What can be done with coupons or notices, one at a time, and the one that is being written. */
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
    /** For the dialog, while it is open. What was typed stays when it is closed. */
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
