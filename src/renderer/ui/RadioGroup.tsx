import { Radio } from '@base-ui/react/radio';
import { RadioGroup as Base } from '@base-ui/react/radio-group';
import { cn } from '@renderer/lib/cn';
import type { LucideIcon } from 'lucide-react';

import type { Option } from './Select';

export interface RadioGroupProps<Value> {
  options: readonly (Option<Value> & { icon?: LucideIcon })[];
  value: Value | null;
  onChange: (value: Value) => void;
  /** The question that the options answer, for screen readers. */
  label: string;
  /** How many options stand side by side on a wide screen. A phone shows two at most. */
  columns?: 1 | 2 | 3 | 4;
  disabled?: boolean;
  className?: string;
}

const COLUMNS = { 1: '', 2: 'grid-cols-2', 3: 'grid-cols-2 sm:grid-cols-3', 4: 'grid-cols-2 sm:grid-cols-4' };

/** Large tiles of which one can be chosen, for example a payment method or an order type. */
export function RadioGroup<Value>({
  options,
  value,
  onChange,
  label,
  columns = 1,
  disabled,
  className,
}: RadioGroupProps<Value>) {
  return (
    <Base
      value={value}
      onValueChange={(next) => onChange(next as Value)}
      disabled={disabled}
      aria-label={label}
      className={cn('grid gap-2', COLUMNS[columns], className)}
    >
      {options.map(({ icon: Icon, ...option }) => (
        <Radio.Root
          key={String(option.value)}
          value={option.value}
          disabled={option.disabled}
          aria-label={option.label}
          className="border-line-strong bg-surface hover:bg-sunken data-checked:border-brand data-checked:bg-brand/8 data-checked:ring-brand flex min-h-14 cursor-pointer items-center gap-2.5 rounded-md border px-3 py-2 text-left transition-colors select-none data-checked:ring-1 data-disabled:pointer-events-none data-disabled:opacity-45 sm:px-4"
        >
          {/* On a phone, tiles side by side have no room for an icon. */}
          {Icon && <Icon aria-hidden className={cn('text-brand size-5 shrink-0', columns > 1 && 'max-sm:hidden')} />}
          <span className="min-w-0 flex-1">
            <span className="block font-semibold">{option.label}</span>
            {option.description && <span className="text-muted block text-sm">{option.description}</span>}
          </span>
          <span className="border-line-strong in-data-checked:border-brand flex size-5 shrink-0 items-center justify-center rounded-full border-2">
            <Radio.Indicator className="bg-brand size-2.5 rounded-full" />
          </span>
        </Radio.Root>
      ))}
    </Base>
  );
}
