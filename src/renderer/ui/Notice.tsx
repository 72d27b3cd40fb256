import { cn } from '@renderer/lib/cn';
import { CircleAlert, CircleCheck, Info, type LucideIcon, TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';

import { TINTS, type Tone } from './Badge';

export interface NoticeProps {
  tone?: Tone;
  title?: string;
  children?: ReactNode;
  /** A Button that solves the problem or leads to its solution. */
  action?: ReactNode;
  className?: string;
}

const ICONS: Record<Tone, LucideIcon> = {
  neutral: Info,
  brand: Info,
  info: Info,
  success: CircleCheck,
  warning: TriangleAlert,
  danger: CircleAlert,
};

/** A message within the page that stays as long as it is true. For something that has just happened, use `toast`. */
export function Notice({ tone = 'info', title, children, action, className }: NoticeProps) {
  const Icon = ICONS[tone];
  return (
    <div
      role={tone === 'danger' ? 'alert' : undefined}
      className={cn('tinted flex flex-wrap items-center gap-3 rounded-lg border px-4 py-3', TINTS[tone], className)}
    >
      <Icon aria-hidden className="size-5 shrink-0 self-start max-sm:mt-0.5" />
      <div className="min-w-0 flex-1 basis-48">
        {title && <p className="font-bold">{title}</p>}
        {children && <div>{children}</div>}
      </div>
      {action}
    </div>
  );
}
