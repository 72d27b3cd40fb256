import type { PaymentMethodOption } from '@shared/utils/payment-methods';
import type { RefObject } from 'react';

import { type BillItemSelection, divideUnit, isUntouched, stepItem, UNIT_PARTS } from './bill-selection';
import type { useBillSelection } from './useBillSelection';
import { useDialogKeys } from './useDialogKeys';

/** The keys that choose a payment method. They can be letters, because the dialog's fields accept only digits. */
const METHODS: Readonly<Record<string, PaymentMethodOption>> = { d: 'cash', p: 'pix', c: 'credit', b: 'debit' };
const STEPS: Readonly<Record<string, 1 | -1>> = { ArrowDown: 1, ArrowUp: -1 };

export function useBillKeys(
  content: RefObject<HTMLElement | null>,
  { items, changeItem }: ReturnType<typeof useBillSelection>,
  chooseMethod: (method: PaymentMethodOption) => void,
): void {
  useDialogKeys(content, (event) => {
    const { ctrlKey, altKey } = event;
    const target = event.target as HTMLElement;
    const key = event.key.toLowerCase();
    // While staff select items, Enter must not record a payment. It still presses buttons.
    if (key === 'enter' && target.matches('[aria-labelledby=table-items] :not(button)')) event.preventDefault();
    if (ctrlKey || altKey) return;
    if (METHODS[key]) chooseMethod(METHODS[key]);

    const marks = [...content.current!.querySelectorAll<HTMLElement>('[data-item] [role=checkbox]')];
    if (key === 'i') marks[0]?.focus();
    const at = marks.indexOf(target);
    const item = items[at];
    if (!item) return;
    const step = STEPS[event.key];
    if (step) {
      event.preventDefault();
      marks[at + step]?.focus();
    }
    const changed = changeBy(key, item);
    if (changed) changeItem(changed);
  });
}

function changeBy(key: string, item: BillItemSelection): BillItemSelection | undefined {
  if (key === '+') return stepItem(item, 1);
  if (key === '-') return stepItem(item, -1);
  // The keys 2, 3 and 4 select a half, a third or a quarter of a dish.
  return isUntouched(item) && UNIT_PARTS.includes(Number(key)) ? divideUnit(item, Number(key)) : undefined;
}
