import { Button } from '@renderer/ui';
import { Delete } from 'lucide-react';

const DIGITS = ['1', '2', '3', '4', '5', '6', '7', '8', '9'];

interface KeypadProps {
  /** Called when a key is pressed. `change` turns the typed text into the new text, for example by adding a digit. */
  onType: (change: (text: string) => string) => void;
}

/** A numeric keypad, to type a PIN on a screen without a keyboard. */
export function Keypad({ onType }: KeypadProps) {
  const digitKey = (digit: string) => (
    <Button key={digit} size="lg" onClick={() => onType((text) => text + digit)}>
      {digit}
    </Button>
  );
  return (
    <fieldset aria-label="Teclado numérico" className="grid grid-cols-3 gap-2 *:h-12 *:px-0">
      {DIGITS.map(digitKey)}
      <Button size="lg" onClick={() => onType(() => '')}>
        Limpar
      </Button>
      {digitKey('0')}
      <Button
        size="lg"

        aria-label="Apagar o último"
        onClick={() => onType((text) => text.slice(0, -1))}
      >
        <Delete aria-hidden className="size-6" />
      </Button>
    </fieldset>
  );
}
