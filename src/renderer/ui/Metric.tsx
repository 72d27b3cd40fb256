import { cn } from '@renderer/lib/cn';
import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';

import { type BadgeProps, TINTS } from './Badge';

export interface MetricProps {
  label: string;
  /** The formatted number, such as "R$ 1.234,50". */
  value: ReactNode;
  /** A smaller text below the number that explains it, for example what it is compared with. */
  hint?: ReactNode;
  icon?: LucideIcon;
  tone?: BadgeProps['tone'];
  /** Shown beside the label, for example how much the number has changed. */
  badge?: ReactNode;
  className?: string;
}

/** A tile with one important number, for the top of a report. */
export function Metric({ label, value, hint, icon: Icon, tone = 'brand', badge, className }: MetricProps) {
  return (
    <div className={cn('flex min-w-0 gap-3 rounded-lg border border-line bg-surface p-4', TINTS[tone], className)}>
      {Icon && (
        <span className="tinted flex size-11 shrink-0 items-center justify-center rounded-md">
          <Icon aria-hidden className="size-5" />
        </span>
      )}
      <dl className="@container min-w-0 flex-1">
        <dt className="text-muted flex items-start justify-between gap-2 text-sm font-medium">
          {label}
          {badge}
        </dt>
        {/* The font shrinks with the tile's width, so that a number in the millions isn't cut off. */}
        <dd className="text-[clamp(1.125rem,9.4cqi,1.375rem)] leading-7 font-bold wrap-break-word">{value}</dd>
        {hint && <dd className="text-muted text-sm">{hint}</dd>}
      </dl>
    </div>
  );
}
