import { Field as Base } from '@base-ui/react/field';
import { cn } from '@renderer/lib/cn';
import type { ReactNode } from 'react';

export interface FieldProps {
  label: string;
  /** Keeps the label for screen readers only, where the place already says what is asked for. */
  hideLabel?: boolean;
  hint?: ReactNode;
  /** Takes the hint's place, and marks the control inside as wrong. */
  error?: string;
  required?: boolean;
  /** Layout only: its width or place in a grid. */
  className?: string;
  /** One input of this folder: it is named by the label by itself. */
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
