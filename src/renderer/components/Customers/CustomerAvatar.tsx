import { cn } from '@renderer/lib';

export function CustomerAvatar({ name, className }: { name: string; className?: string }) {
  return (
    <span
      aria-hidden
      className={cn(
        'tint-brand tinted flex size-10 shrink-0 items-center justify-center rounded-full font-bold uppercase',
        className,
      )}
    >
      {/\S/u.exec(name)?.[0] ?? '?'}
    </span>
  );
}
