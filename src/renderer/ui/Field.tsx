import { Field as Base } from '@base-ui/react/field';
import { cn } from '@renderer/lib/cn';
import type { ReactNode } from 'react';

export interface FieldProps {
  label: string;
  /** Shows the label only to screen readers, for example in a table where the column's heading explains the field. */
  hideLabel?: boolean;
  hint?: ReactNode;
  /** Shown instead of the hint. It also marks the input inside as invalid. */
  error?: string;
  required?: boolean;
  /** Only for layout: the field's width or its place in a grid. */
  className?: string;
  /** One input component from `ui`. The label is connected to it automatically. */
  children: ReactNode;
}

export function Field({ label, hideLabel, hint, error, required, className, children }: FieldProps) {
  return (
    <Base.Root invalid={Boolean(error)} className={cn('flex min-w-0 flex-col gap-1.5', className)}>
      <Base.Label className={cn('text-sm font-semibold text-ink', hideLabel && 'sr-only')}>
        {label}
        {required && (
          <span aria-hidden className="text-danger">
            {' *'}
          </span>
        )}
      </Base.Label>
      {children}
      {error ? (
        <Base.Error match className="text-danger text-sm font-medium">
          {error}
        </Base.Error>
      ) : (
        hint && <Base.Description className="text-muted text-sm">{hint}</Base.Description>
      )}
    </Base.Root>
  );
}
