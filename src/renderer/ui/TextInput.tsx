import { Input } from '@base-ui/react/input';
import { cn } from '@renderer/lib/cn';
import type { LucideIcon } from 'lucide-react';
import type { ComponentPropsWithRef, ReactNode } from 'react';

import { CONTROL, CONTROL_LARGE } from './styles';

export interface TextInputProps extends Omit<
  ComponentPropsWithRef<'input'>,
  'value' | 'defaultValue' | 'onChange' | 'size' | 'type'
> {
  value: string;
  onChange: (value: string) => void;
  /** The value of a `time` is "18:30", and of a `month` "2026-12". For dates, use DateInput. */
  type?: 'text' | 'email' | 'password' | 'tel' | 'url' | 'search' | 'time' | 'month';
  size?: 'md' | 'lg';
  icon?: LucideIcon;
  /** Shown inside the field at its right end: a unit, or an IconButton of size `sm`. */
  trailing?: ReactNode;
}

export function TextInput({
  value,
  onChange,
  type = 'text',
  size = 'md',
  icon: Icon,
  trailing,
  className,
  ...rest
}: TextInputProps) {
  return (
    <span className={cn('relative block w-full', className)}>
      {Icon && (
        <Icon aria-hidden className="text-muted pointer-events-none absolute top-1/2 left-3 size-5 -translate-y-1/2" />
      )}
      <Input
        {...rest}
        type={type}
        value={value}
        onValueChange={onChange}
        className={cn(CONTROL, size === 'lg' && CONTROL_LARGE, Icon && 'pl-10', trailing && 'pr-12')}
      />
      {trailing && (
        <span className="text-muted absolute top-1/2 right-1.5 flex -translate-y-1/2 items-center text-sm">
          {trailing}
        </span>
      )}
    </span>
  );
}
