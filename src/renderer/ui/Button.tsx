import { cn } from '@renderer/lib/cn';
import type { LucideIcon } from 'lucide-react';
import type { ComponentPropsWithRef, MouseEvent, ReactNode } from 'react';

import { Spinner } from './Spinner';
import { usePending } from './usePending';

export type ButtonVariant = 'primary' | 'secondary' | 'ghost' | 'success' | 'warning' | 'danger';
export type ButtonSize = 'sm' | 'md' | 'lg';

export interface ButtonProps extends Omit<ComponentPropsWithRef<'button'>, 'onClick'> {
  variant?: ButtonVariant;
  /** `lg` for actions that are pressed in a hurry. `sm` looks small, but its touch area is as large as a finger. */
  size?: ButtonSize;
  icon?: LucideIcon;
  /** Shows a spinner and ignores presses. The button also does so while a promise returned by `onClick` is pending. */
  loading?: boolean;
  fullWidth?: boolean;
  onClick?: (event: MouseEvent<HTMLButtonElement>) => unknown;
  children: ReactNode;
}

const VARIANTS: Record<ButtonVariant, string> = {
  primary: 'bg-brand text-on-brand hover:bg-brand-strong',
  secondary: 'border border-line-strong bg-surface text-ink hover:bg-sunken',
  ghost: 'text-ink hover:bg-ink/8',
  success: 'bg-success text-on-brand hover:brightness-90',
  warning: 'bg-amber text-on-amber hover:brightness-95',
  danger: 'bg-danger text-on-brand hover:brightness-90',
};

const SIZES: Record<ButtonSize, string> = {
  sm: 'touch-area h-9 gap-1.5 px-3 text-sm',
  md: 'h-11 gap-2 px-4 text-base',
  lg: 'h-14 gap-2.5 px-6 text-lg',
};

export function Button({
  variant = 'secondary',
  size = 'md',
  icon: Icon,
  loading = false,
  fullWidth,
  onClick,
  className,
  children,
  type = 'button',
  ...rest
}: ButtonProps) {
  const [pending, run] = usePending(onClick);
  const busy = loading || pending;
  return (
    <button
      {...rest}
      type={type}
      // `disabled` isn't used while the button is busy, because a disabled button loses the keyboard focus.
      aria-disabled={busy || undefined}
      aria-busy={busy || undefined}
      onClick={(event) => (busy ? event.preventDefault() : run(event))}
      className={cn(
        'relative inline-flex shrink-0 items-center justify-center rounded-md font-semibold whitespace-nowrap transition-[background-color,filter,transform] select-none active:translate-y-px disabled:pointer-events-none disabled:opacity-45',
        VARIANTS[variant],
        SIZES[size],
        fullWidth && 'w-full',
        className,
      )}
    >
      {/* While busy, the label is invisible but keeps its width, so that nothing beside the button moves. */}
      <span className={cn('inline-flex min-w-0 items-center gap-[inherit]', busy && 'opacity-0')}>
        {Icon && <Icon aria-hidden className={size === 'sm' ? 'size-4' : 'size-5'} />}
        {children}
      </span>
      {busy && (
        <span className="absolute inset-0 flex items-center justify-center">
          <Spinner />
        </span>
      )}
    </button>
  );
}
