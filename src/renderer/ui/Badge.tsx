import { cn } from '@renderer/lib/cn';
import type { OrderStatus } from '@shared/types/values';
import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';

export type Tone = 'neutral' | 'brand' | 'success' | 'warning' | 'danger' | 'info';

export interface BadgeProps {
  /** Sets the colour: by a meaning such as `danger`, or by an order status. */
  tone?: Tone | OrderStatus;
  /** Fills the whole badge with the colour, so that it can be seen across the room. */
  solid?: boolean;
  icon?: LucideIcon;
  className?: string;
  children: ReactNode;
}

export const TINTS: Record<Tone | OrderStatus, string> = {
  neutral: 'tint-muted',
  brand: 'tint-brand',
  success: 'tint-success',
  warning: 'tint-warning',
  danger: 'tint-danger',
  info: 'tint-info',
  new: 'tint-status-new',
  confirmed: 'tint-status-confirmed',
  preparing: 'tint-status-preparing',
  ready: 'tint-status-ready',
  delivering: 'tint-status-delivering',
  delivered: 'tint-status-delivered',
  cancelled: 'tint-status-cancelled',
};

export function Badge({ tone = 'neutral', solid, icon: Icon, className, children }: BadgeProps) {
  return (
    <span
      className={cn(
        'inline-flex h-6 min-w-6 shrink-0 items-center justify-center gap-1 rounded-full border px-2 text-xs font-bold whitespace-nowrap',
        TINTS[tone],
        solid ? 'border-transparent bg-(--tint) text-on-brand' : 'tinted',
        className,
      )}
    >
      {Icon && <Icon aria-hidden className="size-3.5" />}
      {children}
    </span>
  );
}
