import { Slider as Base } from '@base-ui/react/slider';
import { cn } from '@renderer/lib/cn';

export interface SliderProps {
  label: string;
  value: number;
  /** Called continuously while the thumb is dragged. */
  onChange: (value: number) => void;
  /** Called once when the thumb is released: the moment to save the value. */
  onCommit?: (value: number) => void;
  min?: number;
  max?: number;
  step?: number;
  /** Shown after the value, such as "%". */
  unit?: string;
  disabled?: boolean;
  className?: string;
}

/** A slider for values that are set by feel, such as a volume. For exact numbers, use NumberInput. */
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
