import { usePending } from '@renderer/ui/usePending';
import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';

import { Spinner } from './Spinner';

interface ButtonProps {
  look?: 'main' | 'plain' | 'urgent' | 'money';
  icon?: LucideIcon;
  /** True shows a spinner and ignores presses. The same happens while the promise from `onPress` is pending. */
  busy?: boolean;
  disabled?: boolean;
  onPress: () => unknown;
  children: ReactNode;
}

const LOOKS = {
  main: 'bg-brand text-on-brand',
  plain: 'border border-line-strong',
  urgent: 'bg-amber text-on-amber',
  money: 'bg-success text-on-brand',
};

/** A button as wide as its container, and high enough to be hit without looking. */
export function Button({ look = 'plain', icon: Icon, busy = false, disabled, onPress, children }: ButtonProps) {
  const [pending, press] = usePending(onPress);
  const isBusy = busy || pending;
  return (
    <button
      type="button"
      disabled={disabled}
      aria-busy={isBusy}
      onClick={() => !isBusy && press()}
      className={`flex h-14 w-full items-center justify-center gap-2.5 rounded-xl px-3 text-lg font-semibold active:brightness-75 disabled:opacity-45 ${LOOKS[look]}`}
    >
      {isBusy ? <Spinner /> : Icon && <Icon aria-hidden className="size-5 shrink-0" />}
      {children}
    </button>
  );
}
