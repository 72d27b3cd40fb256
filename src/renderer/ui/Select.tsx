import { Select as Base } from '@base-ui/react/select';
import { cn } from '@renderer/lib/cn';
import { Check, ChevronDown } from 'lucide-react';
import type { Ref } from 'react';

import { CONTROL, LIST_ITEM, POPUP } from './styles';

export interface Option<Value> {
  value: Value;
  label: string;
  /** A second, paler line below the label. */
  description?: string;
  disabled?: boolean;
}

export interface SelectProps<Value> {
  options: readonly Option<Value>[];
  /** The chosen option's value. Null shows the placeholder. */
  value: Value | null;
  onChange: (value: Value) => void;
  placeholder?: string;
  disabled?: boolean;
  name?: string;
  onBlur?: () => void;
  ref?: Ref<HTMLButtonElement>;
  /** The list's name for screen readers. Only needed outside a Field, because a Field's label names its input. */
  'aria-label'?: string;
  className?: string;
}

/** A drop-down list with a few options. For long lists that need a search, use Combobox. */
export function Select<Value>({
  options,
  value,
  onChange,
  placeholder = 'Selecione',
  disabled,
  name,
  onBlur,
  ref,
  className,
  'aria-label': label,
}: SelectProps<Value>) {
  return (
    <Base.Root
      items={options}
      value={value}
      onValueChange={(chosen) => onChange(chosen as Value)}
      disabled={disabled}
      name={name}
      modal={false}
    >
      <Base.Trigger
        ref={ref}
        onBlur={onBlur}
        aria-label={label}
        className={cn(
          CONTROL,
          'flex items-center justify-between gap-2 text-left data-disabled:bg-sunken data-disabled:text-muted',
          className,
        )}
      >
        <Base.Value placeholder={placeholder} className="data-placeholder:text-muted truncate" />
        <Base.Icon className="text-muted shrink-0">
          <ChevronDown aria-hidden className="size-5" />
        </Base.Icon>
      </Base.Trigger>
      <Base.Portal>
        <Base.Positioner alignItemWithTrigger={false} sideOffset={4} className="z-50">
          <Base.Popup
            className={cn(POPUP, 'max-h-(--available-height) max-w-(--available-width) min-w-(--anchor-width)')}
          >
            <Base.List className="max-h-[min(24rem,var(--available-height))] overflow-y-auto p-1">
              {options.map((option) => (
                <Base.Item
                  key={String(option.value)}
                  value={option.value}
                  disabled={option.disabled}
                  className={LIST_ITEM}
                >
                  <span className="min-w-0 flex-1">
                    <Base.ItemText className="block">{option.label}</Base.ItemText>
                    {option.description && <span className="text-muted block text-sm">{option.description}</span>}
                  </span>
                  <Base.ItemIndicator className="text-brand shrink-0">
                    <Check aria-hidden className="size-5" />
                  </Base.ItemIndicator>
                </Base.Item>
              ))}
            </Base.List>
          </Base.Popup>
        </Base.Positioner>
      </Base.Portal>
    </Base.Root>
  );
}
