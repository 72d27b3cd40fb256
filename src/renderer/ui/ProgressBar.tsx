import { Progress } from '@base-ui/react/progress';
import { cn } from '@renderer/lib/cn';

export interface ProgressBarProps {
  /** Says what is in progress, for screen readers. */
  label: string;
  /** Percent, from 0 to 100. Null while the progress is unknown. */
  value: number | null;
  className?: string;
}

export function ProgressBar({ label, value, className }: ProgressBarProps) {
  return (
    <Progress.Root value={value} aria-label={label} className={cn('w-full', className)}>
      <Progress.Track className="bg-ink/10 h-2.5 overflow-hidden rounded-full">
        <Progress.Indicator className="bg-brand h-full rounded-full transition-[width] duration-300 data-indeterminate:w-full data-indeterminate:animate-pulse" />
      </Progress.Track>
    </Progress.Root>
  );
}
