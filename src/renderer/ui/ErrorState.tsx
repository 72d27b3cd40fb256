import { cn } from '@renderer/lib/cn';
import { CloudOff, RotateCw } from 'lucide-react';

import { Button } from './Button';

export interface ErrorStateProps {
  /** What could not be shown, and why if it is known. */
  message: string;
  onRetry?: () => unknown;
  className?: string;
}

/** Takes the place of what one failed request left empty; the rest of the screen stays. */
export function ErrorState({ message, onRetry, className }: ErrorStateProps) {
  return (
    <div
      role="alert"
      className={cn('flex flex-col items-center justify-center gap-4 px-6 py-12 text-center', className)}
    >
      <span className="bg-danger/10 text-danger flex size-16 items-center justify-center rounded-full">
        <CloudOff aria-hidden className="size-7" />
      </span>
      <p className="max-w-md text-balance">{message}</p>
      {onRetry && (
        <Button icon={RotateCw} onClick={onRetry}>
          Tentar novamente
        </Button>
      )}
    </div>
  );
}
