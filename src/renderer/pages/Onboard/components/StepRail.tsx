import { cn } from '@renderer/lib/cn';
import { Check } from 'lucide-react';

import { STEPS } from '../steps';

export function StepRail({ current }: { current: number }) {
  return (
    <ol aria-label="Passos" className="relative my-auto flex flex-col gap-1 py-8">
      {STEPS.map(({ name, title, icon }, index) => {
        const done = index + 1 < current;
        const active = index + 1 === current;
        const Icon = done ? Check : icon;
        return (
          <li
            key={name}
            aria-current={active ? 'step' : undefined}
            className={cn(
              'flex min-h-14 items-center gap-3 rounded-lg px-3 font-semibold',
              active && 'bg-surface text-brand shadow-md',
              !active && !done && 'opacity-75',
            )}
          >
            <span
              className={cn(
                'flex size-9 shrink-0 items-center justify-center rounded-full border-2',
                active && 'border-brand',
                done && 'border-success bg-success',
              )}
            >
              <Icon aria-hidden className="size-4.5" />
            </span>
            {title}
            {done && <span className="sr-only">(concluído)</span>}
          </li>
        );
      })}
    </ol>
  );
}
