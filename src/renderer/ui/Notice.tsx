import { cn } from '@renderer/lib/cn';
import { CircleAlert, CircleCheck, Info, type LucideIcon, TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';

import { TINTS, type Tone } from './Badge';

export interface NoticeProps {
  tone?: Tone;
  title?: string;
  children?: ReactNode;
  /** A Button that does something about it. */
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

/** Something to know, within the page, for as long as it is true. What has just happened is a toast. */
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
