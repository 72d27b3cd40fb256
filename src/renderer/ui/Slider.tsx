import { Slider as Base } from '@base-ui/react/slider';
import { cn } from '@renderer/lib/cn';

export interface SliderProps {
  label: string;
  value: number;
  /** Follows the thumb while it moves. */
  onChange: (value: number) => void;
  /** Called once, where the thumb is let go: the moment to save. */
  onCommit?: (value: number) => void;
  min?: number;
  max?: number;
  step?: number;
  /** Stands behind the value: "%". */
  unit?: string;
  disabled?: boolean;
  className?: string;
}

/** A value that is judged by feel, such as a volume. What is known exactly is typed into a NumberInput. */
export function Slider({ label, value, onChange, onCommit, unit = '', className, ...range }: SliderProps) {
  return (
    <Base.Root
      {...range}
      value={value}
      onValueChange={onChange}
      onValueCommitted={onCommit}
      className={cn('grid grid-cols-[1fr_auto] gap-x-4 data-disabled:opacity-45', className)}
    >
      <Base.Label className="font-semibold">{label}</Base.Label>
      <Base.Value className="font-semibold">{() => `${value}${unit}`}</Base.Value>
      <Base.Control className="col-span-2 flex h-11 cursor-pointer touch-none items-center px-3 select-none">
        <Base.Track className="bg-line h-2 w-full rounded-full">
          <Base.Indicator className="bg-brand rounded-full" />
          <Base.Thumb className="border-brand bg-surface has-focus-visible:outline-focus size-6 rounded-full border-2 shadow-sm has-focus-visible:outline-3 has-focus-visible:outline-offset-2" />
        </Base.Track>
      </Base.Control>
    </Base.Root>
  );
}
