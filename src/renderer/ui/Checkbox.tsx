import { Checkbox as Base } from '@base-ui/react/checkbox';
import { cn } from '@renderer/lib/cn';
import { Check, Minus } from 'lucide-react';
import type { ReactNode, Ref } from 'react';

export interface CheckboxProps {
  checked: boolean;
  onChange: (checked: boolean) => void;
  label: ReactNode;
  /** Shows the label only to screen readers: for a box in a table row, where the column's heading explains it. */
  hideLabel?: boolean;
  /** Shows a dash instead of a tick, for example in a "select all" box while only some entries are selected. */
  indeterminate?: boolean;
  disabled?: boolean;
  name?: string;
  onBlur?: () => void;
  ref?: Ref<HTMLElement>;
  className?: string;
}

export function Checkbox({ checked, onChange, label, hideLabel, indeterminate, className, ...rest }: CheckboxProps) {
  return (
    <label
      className={cn(
        'inline-flex min-h-11 cursor-pointer items-center gap-2.5 text-base select-none',
        hideLabel && 'min-w-11 justify-center',
        rest.disabled && 'cursor-default opacity-45',
        className,
      )}
    >
      <Base.Root
        {...rest}
        checked={checked}
        indeterminate={indeterminate}
        onCheckedChange={(next) => onChange(next)}
        className="border-line-strong bg-surface text-on-brand data-checked:border-brand data-checked:bg-brand data-indeterminate:border-brand data-indeterminate:bg-brand flex size-6 shrink-0 items-center justify-center rounded-sm border-2 transition-colors"
      >
        <Base.Indicator>
          {indeterminate ? (
            <Minus aria-hidden className="size-4" strokeWidth={3} />
          ) : (
            <Check aria-hidden className="size-4" strokeWidth={3} />
          )}
        </Base.Indicator>
      </Base.Root>
      <span className={hideLabel ? 'sr-only' : undefined}>{label}</span>
    </label>
  );
}
