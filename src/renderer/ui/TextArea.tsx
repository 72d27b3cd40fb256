import { Field } from '@base-ui/react/field';
import { cn } from '@renderer/lib/cn';
import type { ComponentPropsWithRef } from 'react';

import { CONTROL } from './styles';

export interface TextAreaProps extends Omit<ComponentPropsWithRef<'textarea'>, 'value' | 'defaultValue' | 'onChange'> {
  value: string;
  onChange: (value: string) => void;
  rows?: number;
}

export function TextArea({ value, onChange, rows = 3, className, ...rest }: TextAreaProps) {
  return (
    <Field.Control
      value={value}
      onValueChange={onChange}
      render={<textarea {...rest} rows={rows} className={cn(CONTROL, 'h-auto resize-y py-2.5', className)} />}
    />
  );
}
