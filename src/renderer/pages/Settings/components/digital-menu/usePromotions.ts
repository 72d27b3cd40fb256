import { usePending } from '@renderer/ui';
import { useState } from 'react';

/** A list of coupons or notices, which is saved as a whole, and the one that is being written. */
export function usePromotions<Promotion extends { active: boolean }, Draft>(
  promotions: Promotion[],
  emptyDraft: Draft,
  onSave: (promotions: Promotion[]) => Promise<boolean>,
) {
  const [isOpen, setIsOpen] = useState(false);
  const [draft, setDraft] = useState(emptyDraft);
  const [saving, save] = usePending(onSave);

  /** Takes the list with the new one in it. */
  async function add(next: Promotion[]) {
    if (!(await onSave(next))) return;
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
    actionsOf: (promotion: Promotion) => ({
      disabled: saving,
      onSwitch: () => save(promotions.map((each) => (each === promotion ? { ...each, active: !each.active } : each))),
      onRemove: () => save(promotions.filter((each) => each !== promotion)),
    }),
  };
}
