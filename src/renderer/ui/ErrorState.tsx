import { cn } from '@renderer/lib/cn';
import { CloudOff, RotateCw } from 'lucide-react';

import { Button } from './Button';

export interface ErrorStateProps {
  /** Says what could not be loaded, and the reason if it is known. */
  message: string;
  onRetry?: () => unknown;
  className?: string;
}

/** An error message in place of a part of the screen whose data couldn't be loaded. The other parts stay usable. */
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
