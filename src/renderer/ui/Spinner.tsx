import { cn } from '@renderer/lib/cn';
import { LoaderCircle } from 'lucide-react';

/** `label` is only for screen readers. Omit it if a visible text beside the spinner says the same. */
export function Spinner({ label, className }: { label?: string; className?: string }) {
  return (
    <span role={label ? 'status' : undefined} className="inline-flex">
      <LoaderCircle aria-hidden className={cn('size-5 animate-spin', className)} />
      {label && <span className="sr-only">{label}</span>}
    </span>
  );
}

/** Shows a centred spinner in place of a page or window whose first data is still loading. */
export function LoadingScreen({ label = 'Carregando…' }: { label?: string }) {
  return (
    <div className="text-brand flex h-full min-h-60 w-full items-center justify-center">
      <Spinner label={label} className="size-9" />
    </div>
  );
}
