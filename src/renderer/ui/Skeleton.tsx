import { cn } from '@renderer/lib/cn';

/** A grey placeholder for loading content. Give it the content's size, so that nothing moves later. */
export function Skeleton({ className }: { className?: string }) {
  return <span aria-hidden className={cn('block h-5 animate-pulse rounded-md bg-ink/8', className)} />;
}

export function SkeletonRows({ rows = 6, className }: { rows?: number; className?: string }) {
  return (
    <output className="flex flex-col gap-2">
      <span className="sr-only">Carregando…</span>
      {Array.from({ length: rows }, (_, row) => (
        <Skeleton key={row} className={cn('h-14', className)} />
      ))}
    </output>
  );
}
