import { NumberField } from '@base-ui/react/number-field';
import { cn } from '@renderer/lib/cn';
import { Minus, Plus } from 'lucide-react';
import { type ChangeEvent, type Ref, useRef } from 'react';

import { CONTROL, CONTROL_LARGE } from './styles';
import { withOneMark } from './typed-number';

type Value =
  /** An emptied field is `min`, or 0. */
  | { value: number; onChange: (value: number) => void; nullable?: false }
  | { value: number | null; onChange: (value: number | null) => void; nullable: true };

export type NumberInputProps = Value & {
  min?: number;
  max?: number;
  step?: number;
  /** How many decimals may be typed; whole numbers by default. */
  decimals?: number;
  /** Stands at the right end: "kg", "min", "%". */
  unit?: string;
  /** Buttons for one less and one more, for quantities that are tapped. */
  stepper?: boolean;
  /** `sm` for steppers in long lists. */
  size?: 'sm' | 'md' | 'lg';
  placeholder?: string;
  disabled?: boolean;
  readOnly?: boolean;
  name?: string;
  id?: string;
  onBlur?: () => void;
  /** The value is typed in full, and within its limits: for what is saved at once. */
  onCommit?: (value: number | null) => void;
  ref?: Ref<HTMLInputElement>;
  'aria-label'?: string;
  className?: string;
};

const HEIGHTS = { sm: 'h-10', md: 'h-11', lg: 'h-14' };
const STEPPER_WIDTHS = { sm: 'w-32', md: 'w-36', lg: 'w-48' };

const STEP_BUTTON =
  'flex aspect-square h-full shrink-0 items-center justify-center border-line-strong text-ink hover:bg-sunken disabled:opacity-45 focus-visible:-outline-offset-3';

export function NumberInput(props: NumberInputProps) {
  const { min, max, step = 1, decimals = 0, unit, stepper, size = 'md', placeholder, className, ref, onBlur } = props;

  const wasTyped = useRef(false);

  function change(value: number | null, { reason, cancel }: NumberField.Root.ChangeEventDetails) {
    // Its text may show fewer decimals than it has: passing through with the Tab key rounds nothing.
    if (reason === 'input-blur' && !wasTyped.current) return cancel();
    if (props.nullable) props.onChange(value);
    else props.onChange(value ?? min ?? 0);
  }

  /** Runs before the field reads its text. */
  function tidy({ currentTarget: input }: ChangeEvent<HTMLInputElement>) {
    wasTyped.current = true;
    const text = withOneMark(input.value, decimals);
    if (text === input.value) return;
    const afterCaret = input.value.length - (input.selectionEnd ?? 0);
    input.value = text;
    input.setSelectionRange(text.length - afterCaret, text.length - afterCaret);
  }

  const input = (
    <NumberField.Input
      ref={ref}
      onFocus={() => (wasTyped.current = false)}
      onBlur={onBlur}
      onChange={tidy}
      // Pasted text then arrives like typed one.
      onPaste={(event) => event.preventBaseUIHandler()}
      aria-label={props['aria-label']}
      placeholder={placeholder}
      className={cn(
        CONTROL,
        size === 'lg' && CONTROL_LARGE,
        stepper && 'h-full! rounded-none border-0 px-1 text-center font-semibold focus-visible:ring-0',
        unit && 'pr-12',
      )}
    />
  );
  return (
    <NumberField.Root
      value={props.value}
      onValueChange={change}
      onValueCommitted={(value) => props.onCommit?.(value)}
      min={min}
      max={max}
      step={step}
      locale="pt-BR"
      // Without marks for the thousands: in a text that is being changed, theirs would be taken for the decimal one.
      format={{ maximumFractionDigits: decimals, useGrouping: false }}
      disabled={props.disabled}
      readOnly={props.readOnly}
      name={props.name}
      id={props.id}
      className={cn(stepper ? STEPPER_WIDTHS[size] : 'w-full', className)}
    >
      {stepper ? (
        <NumberField.Group
          className={cn(
            'flex overflow-hidden rounded-md border border-line-strong bg-surface focus-within:border-brand',
            HEIGHTS[size],
          )}
        >
          <NumberField.Decrement aria-label="Diminuir" className={cn(STEP_BUTTON, 'border-r')}>
            <Minus aria-hidden className="size-5" />
          </NumberField.Decrement>
          {input}
          <NumberField.Increment aria-label="Aumentar" className={cn(STEP_BUTTON, 'border-l')}>
            <Plus aria-hidden className="size-5" />
          </NumberField.Increment>
        </NumberField.Group>
      ) : (
        <NumberField.Group className="relative">
          {input}
          {unit && (
            <span className="text-muted pointer-events-none absolute top-1/2 right-3 -translate-y-1/2 text-sm">
              {unit}
            </span>
          )}
        </NumberField.Group>
      )}
    </NumberField.Root>
  );
}
