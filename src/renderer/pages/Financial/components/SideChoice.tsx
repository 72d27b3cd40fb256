import { cn } from '@renderer/lib';
import { ArrowDownLeft, ArrowUpRight } from 'lucide-react';

interface SideChoiceProps<Side extends string> {
  label: string;
  sides: readonly [income: { value: Side; label: string }, expense: { value: Side; label: string }];
  value: Side;
  onChange: (side: Side) => void;
}

export function SideChoice<Side extends string>({ label, sides, value, onChange }: SideChoiceProps<Side>) {
  return (
    <div role="radiogroup" aria-label={label} className="grid grid-cols-2 gap-2">
      {sides.map((side, position) => {
        const Icon = position === 0 ? ArrowDownLeft : ArrowUpRight;
        return (
          <label
            key={side.value}
            className={cn(
              'has-focus-visible:ring-focus/40 flex h-12 cursor-pointer items-center justify-center gap-2 rounded-md border font-semibold has-focus-visible:ring-3',
              position === 0 ? 'tint-success' : 'tint-danger',
              side.value === value ? 'tinted border-(--tint)' : 'border-line-strong text-muted hover:bg-sunken',
            )}
          >
            <input
              type="radio"
              name={label}
              checked={side.value === value}
              onChange={() => onChange(side.value)}
              className="sr-only"
            />
            <Icon aria-hidden className="size-5" />
            {side.label}
          </label>
        );
      })}
    </div>
  );
}
