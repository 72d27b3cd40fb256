import { Switch as Base } from '@base-ui/react/switch';
import { cn } from '@renderer/lib/cn';
import type { Ref } from 'react';

export interface SwitchProps {
  checked: boolean;
  onChange: (checked: boolean) => void;
  /** Says what is switched, for screen readers only. For a switch with a visible text, use ToggleRow. */
  label: string;
  disabled?: boolean;
  name?: string;
  onBlur?: () => void;
  ref?: Ref<HTMLElement>;
  className?: string;
}

/** An on/off switch that takes effect immediately. In a form that is saved later, use Checkbox. */
export function Switch({ checked, onChange, label, className, ...rest }: SwitchProps) {
  return (
    <Base.Root
      {...rest}
      checked={checked}
      onCheckedChange={(next) => onChange(next)}
      aria-label={label}
      className={cn(
        'touch-area inline-flex h-6 w-11 shrink-0 cursor-pointer items-center rounded-full bg-line-strong p-0.5 transition-colors data-checked:bg-brand data-disabled:cursor-default data-disabled:opacity-45',
        className,
      )}
    >
      <Base.Thumb className="bg-surface size-5 rounded-full shadow-sm transition-transform data-checked:translate-x-5" />
    </Base.Root>
  );
}
