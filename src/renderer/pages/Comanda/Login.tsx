/*
 * Signs a waiter in with a PIN typed on an on-screen keypad. Each key changes the `pin` state,
 * which in turn fills the dots and enables the confirm key. `signIn` sends the PIN, stores the
 * returned waiter and token in the browser session and then enters the app. While the request
 * runs, `loading` disables the whole keypad, so the PIN can't change and isn't sent twice by
 * another press.
 */
import { browserSession } from '@renderer/lib/browser-session';
import { ArrowLeft, Check, Delete } from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';

import { useWaiterApi } from './api';
import { Spinner } from './components/Spinner';
import { enter } from './navigation';
import { notify } from './notices';

/**
 * Zero is left out because it belongs in the last row, between the delete and confirm keys, and is
 * added there separately.
 */
const DIGITS = ['1', '2', '3', '4', '5', '6', '7', '8', '9'];
const SHORTEST_PIN = 4;
/**
 * Also sets the number of dots, so their count doesn't reveal how long a waiter's PIN is.
 */
const LONGEST_PIN = 6;

export function WaiterLoginPage() {
  // Kept as text, because a number would lose leading zeros: "0123" must stay four digits long.
  const [pin, setPin] = useState('');
  const { request, loading } = useWaiterApi();

  useEffect(() => {
    // A waiter who is still signed in skips this page. If the session has expired, the next page leads back to this
    // one.
    if (browserSession.token()) enter();
  }, []);

  async function signIn() {
    if (pin.length < SHORTEST_PIN) return notify.error(`O PIN deve ter pelo menos ${SHORTEST_PIN} dígitos`);
    try {
      // An empty answer becomes `{}`, so that destructuring doesn't fail and the check below
      // reports it with a readable message.
      const { token, waiter } = (await request('POST /auth', { body: { pin } })) ?? {};
      // Caught just below, so an incomplete answer is handled like a refused PIN: a notice appears
      // and nothing is stored.
      if (!token || !waiter) throw new Error('Resposta de autenticação inválida');
      // Must come before `enter()`, because the pages behind it use the stored session. The
      // dashboard, for example, reads the waiter's name from it.
      browserSession.keep(waiter, token);
      notify.success(`Bem-vindo, ${waiter.name}!`);
      enter();
    } catch (error) {
      notify.error(error);
      // Clears the PIN after any failure, so the next attempt starts from the first digit.
      setPin('');
    }
  }

  // Works on the latest value instead of the rendered one, so two quick presses both count. Once
  // six digits are typed, a seventh is ignored.
  const type = (digit: string) => setPin((typed) => (typed.length < LONGEST_PIN ? typed + digit : typed));
  const digitKey = (digit: string) => (
    <Key key={digit} disabled={loading} onPress={() => type(digit)}>
      {digit}
    </Key>
  );

  return (
    <main className="flex h-full flex-col overflow-y-auto px-6 pb-6">
      <a
        href="/pdvremoto/"
        aria-label="Voltar ao ZarnFood"
        className="-ml-4 flex size-13 shrink-0 items-center justify-center"
      >
        <ArrowLeft aria-hidden className="size-6" />
      </a>
      <div className="my-auto text-center">
        <h1 className="text-2xl font-extrabold">ZarnComanda Web</h1>
        <p className="text-muted mt-1">Insira seu PIN para acessar</p>
        <output className="sr-only">{pin.length} dígitos</output>
        <p aria-hidden className="my-7 flex justify-center gap-4">
          {Array.from({ length: LONGEST_PIN }, (_, index) => (
            <span
              key={index}
              className={`size-4 rounded-full border-2 ${index < pin.length ? 'border-brand bg-brand' : 'border-line-strong'}`}
            />
          ))}
        </p>
      </div>
      <div className="mx-auto grid w-full max-w-sm grid-cols-3 gap-3">
        {DIGITS.map(digitKey)}
        <Key label="Apagar" disabled={loading} onPress={() => setPin((typed) => typed.slice(0, -1))}>
          <Delete aria-hidden className="size-7" />
        </Key>
        {digitKey('0')}
        <Key
          label="Entrar"
          disabled={loading || pin.length < SHORTEST_PIN}
          onPress={() => void signIn()}
          className="bg-brand text-on-brand"
        >
          {loading ? <Spinner className="size-7" /> : <Check aria-hidden className="size-8" />}
        </Key>
      </div>
    </main>
  );
}

interface KeyProps {
  /**
   * Needed for keys that show only an icon. Digit keys omit it and are announced by their text.
   */
  label?: string;
  disabled: boolean;
  onPress: () => void;
  className?: string;
  children: ReactNode;
}

/**
 * A given `className` replaces the default background instead of joining it, so that two
 * background classes don't compete on the confirm key.
 */
function Key({ label, disabled, onPress, className = 'bg-surface', children }: KeyProps) {
  return (
    <button
      type="button"
      aria-label={label}
      disabled={disabled}
      onClick={onPress}
      className={`active:bg-raised flex h-18 items-center justify-center rounded-xl text-2xl font-semibold disabled:opacity-45 ${className}`}
    >
      {children}
    </button>
  );
}
