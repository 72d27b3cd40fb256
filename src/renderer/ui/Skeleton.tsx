import { cn } from '@renderer/lib/cn';

/** Stands where content will be, in its size, so that nothing moves when it comes: `className="h-14 w-full"`. */
export function Skeleton({ className }: { className?: string }) {
  return <span aria-hidden className={cn('block h-5 animate-pulse rounded-md bg-ink/8', className)} />;
}

/** A list on its way. */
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
