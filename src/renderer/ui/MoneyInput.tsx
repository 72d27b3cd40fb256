import { Input } from '@base-ui/react/input';
import { cn } from '@renderer/lib/cn';
import { formatTypedMoney, parseTypedMoney } from '@shared/utils/money';
import type { ComponentPropsWithRef, SyntheticEvent } from 'react';

import { CONTROL, CONTROL_LARGE } from './styles';

type Amount =
  | { value: number; onChange: (reais: number) => void; nullable?: false }
  /** When the field is emptied, `onChange` gets null: "no price" isn't the same as a price of 0. */
  | { value: number | null; onChange: (reais: number | null) => void; nullable: true };

export type MoneyInputProps = Omit<
  ComponentPropsWithRef<'input'>,
  'value' | 'defaultValue' | 'onChange' | 'size' | 'type'
> &
  Amount & { size?: 'md' | 'lg' };

const MAX_DIGITS = 10;

/** A field for an amount in reais. Digits enter from the right, as on a cash register: typing 1290 gives 12,90. */
export function MoneyInput({
  value,
  onChange,
  nullable = false,
  size = 'md',
  className,
  placeholder = '0,00',
  ...rest
}: MoneyInputProps) {
  const shown = value === null ? '' : formatTypedMoney(value);

  function type(text: string) {
    const digits = text.replace(/\D/g, '');
    if (digits.replace(/^0+/, '').length > MAX_DIGITS) return;
    // Deleting the last digit above 0 must empty a nullable field. Otherwise, the remaining digits would be shown as
    // "0,00", which is a price. A typed 0 stays.
    const emptied = digits === '' || (parseTypedMoney(digits) === 0 && text.length === shown.length - 1);
    const change = onChange as (reais: number | null) => void;
    change(nullable && emptied ? null : parseTypedMoney(digits));
  }

  return (
    <span className={cn('relative block w-full', className)}>
      <span
        aria-hidden
        className={cn(
          'pointer-events-none absolute top-1/2 left-3 -translate-y-1/2 text-muted',
          size === 'lg' && 'left-4 text-lg',
        )}
      >
        R$
      </span>
      <Input
        autoComplete="off"
        {...rest}
        inputMode="numeric"
        placeholder={placeholder}
        value={shown}
        onValueChange={type}
        onSelect={keepCaretAtEnd}
        className={cn(CONTROL, 'pl-10 text-right', size === 'lg' && [CONTROL_LARGE, 'pl-14'])}
      />
    </span>
  );
}

/** Digits enter from the right, as on a cash register, so the caret must stay at the end. */
function keepCaretAtEnd({ currentTarget: input }: SyntheticEvent<HTMLInputElement>) {
  const end = input.value.length;
  if (input.selectionStart === input.selectionEnd && input.selectionEnd !== end) input.setSelectionRange(end, end);
}
