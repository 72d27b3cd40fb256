import { Radio } from '@base-ui/react/radio';
import { RadioGroup } from '@base-ui/react/radio-group';
import { cn } from '@renderer/lib/cn';
import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';

export interface Segment<Value> {
  value: Value;
  label: string;
  icon?: LucideIcon;
  /** Shown after the label, usually a count. */
  badge?: ReactNode;
}

export interface SegmentedControlProps<Value> {
  segments: readonly Segment<Value>[];
  value: Value;
  onChange: (value: Value) => void;
  /** The control's name for screen readers, such as "Período". */
  label: string;
  fullWidth?: boolean;
  disabled?: boolean;
  className?: string;
}

/** A bar with two to six short options, of which one is chosen: for example a filter or a period. */
export function SegmentedControl<Value>({
  segments,
  value,
  onChange,
  label,
  fullWidth,
  disabled,
  className,
}: SegmentedControlProps<Value>) {
  return (
    <RadioGroup
      value={value}
      onValueChange={(next) => onChange(next as Value)}
      disabled={disabled}
      aria-label={label}
      className={cn(
        'inline-flex max-w-full gap-1 overflow-x-auto rounded-lg bg-ink/8 p-1',
        fullWidth && 'flex w-full',
        className,
      )}
    >
      {segments.map(({ icon: Icon, ...segment }) => (
        <Radio.Root
          key={String(segment.value)}
          value={segment.value}
          className={cn(
            'inline-flex h-10 shrink-0 cursor-pointer items-center justify-center gap-2 rounded-md px-3.5 font-semibold whitespace-nowrap text-muted transition-colors select-none hover:text-ink focus-visible:-outline-offset-2 data-checked:bg-raised data-checked:text-ink data-checked:shadow-sm data-disabled:pointer-events-none data-disabled:opacity-45',
            fullWidth && 'flex-1',
          )}
        >
          {Icon && <Icon aria-hidden className="size-5" />}
          {segment.label}
          {segment.badge != null && <span className="text-muted text-sm">{segment.badge}</span>}
        </Radio.Root>
      ))}
    </RadioGroup>
  );
}
