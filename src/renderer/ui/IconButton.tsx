import { cn } from '@renderer/lib/cn';
import type { LucideIcon } from 'lucide-react';
import type { ComponentPropsWithRef, MouseEvent } from 'react';

import { Spinner } from './Spinner';
import { Tooltip } from './Tooltip';
import { usePending } from './usePending';

export interface IconButtonProps extends Omit<ComponentPropsWithRef<'button'>, 'onClick' | 'children'> {
  icon: LucideIcon;
  /** Says what the button does, for screen readers and in the tooltip. */
  label: string;
  variant?: 'ghost' | 'secondary' | 'primary' | 'danger';
  /** `sm` looks small, but its touch area is as large as a finger. */
  size?: 'sm' | 'md' | 'lg';
  /** Shows a spinner and ignores presses. The button also does so while a promise returned by `onClick` is pending. */
  loading?: boolean;
  onClick?: (event: MouseEvent<HTMLButtonElement>) => unknown;
}

const VARIANTS = {
  ghost: 'text-muted hover:bg-ink/8 hover:text-ink',
  secondary: 'border border-line-strong bg-surface text-ink hover:bg-sunken',
  primary: 'bg-brand text-on-brand hover:bg-brand-strong',
  danger: 'text-danger hover:bg-danger/10',
};
const SIZES = { sm: 'touch-area size-9', md: 'size-11', lg: 'size-14' };

export function IconButton({
  icon: Icon,
  label,
  variant = 'ghost',
  size = 'md',
  loading = false,
  onClick,
  className,
  type = 'button',
  ...rest
}: IconButtonProps) {
  const [pending, run] = usePending(onClick);
  const busy = loading || pending;
  return (
    <Tooltip label={label}>
      <button
        {...rest}
        type={type}
        aria-label={label}
        aria-disabled={busy || undefined}
        aria-busy={busy || undefined}
        onClick={(event) => (busy ? event.preventDefault() : run(event))}
        className={cn(
          'inline-flex shrink-0 items-center justify-center rounded-md transition-colors select-none disabled:pointer-events-none disabled:opacity-45',
          VARIANTS[variant],
          SIZES[size],
          className,
        )}
      >
        {busy ? <Spinner /> : <Icon aria-hidden className={size === 'lg' ? 'size-6' : 'size-5'} />}
      </button>
    </Tooltip>
  );
}
