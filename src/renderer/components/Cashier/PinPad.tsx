import { cn } from '@renderer/lib';
import { Button } from '@renderer/ui';
import type { Ref } from 'react';

const DIGITS = ['1', '2', '3', '4', '5', '6', '7', '8', '9'];
export const LONGEST_PIN = 6;

interface PinPadProps {
  ref?: Ref<HTMLInputElement>;
  value: string;
  onChange: (pin: string) => void;
}

/** A field for a PIN with keys for touch screens. "OK" and Enter submit the form that contains it. */
export function PinPad({ ref, value, onChange }: PinPadProps) {
  const type = (text: string) => onChange(text.replace(/\D/g, '').slice(0, LONGEST_PIN));
  const digitKey = (digit: string) => (
    <Button key={digit} size="lg" onClick={() => type(value + digit)}>
      {digit}
    </Button>
  );
  return (
    <div className="mx-auto max-w-72 space-y-5">
      <div className="has-focus-visible:ring-focus/40 relative flex h-11 items-center justify-center gap-4 rounded-md has-focus-visible:ring-3">
        {Array.from({ length: LONGEST_PIN }, (_, index) => (
          <span
            key={index}
            aria-hidden
            className={cn(
              'border-line-strong size-4 rounded-full border-2',
              index < value.length && 'border-brand bg-brand',
            )}
          />
        ))}
        {/* `inputMode="none"` keeps the phone's own keyboard closed, which would cover the keys below. */}
        <input
          ref={ref}
          type="password"
          inputMode="none"
          autoComplete="off"
          aria-label="PIN"
          value={value}
          onChange={(event) => type(event.target.value)}
          className="absolute inset-0 cursor-default opacity-0"
        />
      </div>
      <div className="grid grid-cols-3 gap-2">
        {DIGITS.map(digitKey)}
        <Button size="lg" aria-label="C: apagar tudo" onClick={() => onChange('')}>
          C
        </Button>
        {digitKey('0')}
        <Button size="lg" variant="primary" type="submit">
          OK
        </Button>
      </div>
    </div>
  );
}
