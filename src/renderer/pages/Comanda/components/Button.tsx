import { usePending } from '@renderer/ui/usePending';
import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';

import { Spinner } from './Spinner';

interface ButtonProps {
  look?: 'main' | 'plain' | 'urgent' | 'money';
  icon?: LucideIcon;
  /** Shows that it works and ignores presses, as it does until a promise that `onPress` returned settles. */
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

/** As wide as its place, and high enough for a thumb that isn't looked at. */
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
