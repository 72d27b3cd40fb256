import { cn } from '@renderer/lib/cn';
import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';

import { TINTS, type Tone } from './Badge';

export interface MetricProps {
  label: string;
  /** Already formatted: "R$ 1.234,50". */
  value: ReactNode;
  /** What it is compared with, or made of. */
  hint?: ReactNode;
  icon?: LucideIcon;
  tone?: Tone;
  className?: string;
}

/** One figure that matters, for the head of a report. */
export function Metric({ label, value, hint, icon: Icon, tone = 'brand', className }: MetricProps) {
  return (
    <div className={cn('flex min-w-0 gap-3 rounded-lg border border-line bg-surface p-4', TINTS[tone], className)}>
      {Icon && (
        <span className="tinted flex size-11 shrink-0 items-center justify-center rounded-md">
          <Icon aria-hidden className="size-5" />
        </span>
      )}
      <dl className="min-w-0">
        <dt className="text-muted text-sm font-medium">{label}</dt>
        <dd className="truncate text-xl font-bold">{value}</dd>
        {hint && <dd className="text-muted text-sm">{hint}</dd>}
      </dl>
    </div>
  );
}
