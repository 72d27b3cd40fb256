import mark from '@renderer/assets/mark.svg';
import { abortAfter } from '@renderer/lib/abort-after';
import { errorText } from '@renderer/lib/errors';
import { useReturnPath } from '@renderer/lib/sign-in';
import { takeFocus } from '@renderer/lib/take-focus';
import { useAuthStore } from '@renderer/stores/auth-store';
import { Button, Field, Notice, TextInput, usePending } from '@renderer/ui';
import { type ApiError, COMANDA_API_BASE, type SignedInWaiter } from '@shared/waiter-api';
import { useState } from 'react';
import { useNavigate } from 'react-router';

/**
 * The sign-in page for staff who open ZarnFood in a browser. After signing in, they return to the page that they had
 * opened.
 */
export default function RemotePosLoginPage() {
  const navigate = useNavigate();
  const returnPath = useReturnPath();
  const [pin, setPin] = useState('');
  const [error, setError] = useState('');

  const [sending, signIn] = usePending(async () => {
    setError('');
    try {
      const { waiter, token } = await askForToken(pin);
      useAuthStore.getState().setAuth({ ...waiter, email: '' }, token, true);
      void navigate(returnPath, { replace: true });
    } catch (failure) {
      setError(errorText(failure));
    }
  });

  return (
    <main className="flex h-full overflow-y-auto p-6">
      <div className="bg-surface border-line m-auto w-full max-w-sm rounded-xl border p-8 shadow-md">
        <img src={mark} alt="" className="mx-auto size-14" />
        <h1 className="mt-3 text-center text-2xl font-extrabold tracking-tight">
          Zarn<span className="text-brand">Food</span>
        </h1>
        <p className="text-muted mb-6 text-center">PDV Remoto</p>
        <form
          onSubmit={(event) => {
            event.preventDefault();
            signIn();
          }}
          className="flex flex-col gap-4"
        >
          <Field label="PIN de Acesso" hint="Use o PIN cadastrado no sistema principal">
            <TextInput
              type="password"
              size="lg"
              inputMode="numeric"
              autoComplete="off"
              placeholder="••••"
              maxLength={8}
              required
              ref={takeFocus}
              value={pin}
              onChange={setPin}
            />
          </Field>
          {error && <Notice tone="danger">{error}</Notice>}
          <Button type="submit" variant="primary" size="lg" fullWidth disabled={sending || !pin}>
            {sending ? 'Entrando...' : 'Entrar'}
          </Button>
        </form>
      </div>
    </main>
  );
}

async function askForToken(pin: string): Promise<SignedInWaiter> {
  const fail = () => {
    throw new Error('Sem conexão com o sistema. Tente de novo.');
  };
  const response = await fetch(`${COMANDA_API_BASE}/auth`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ pin }),
    signal: abortAfter(15_000),
  }).catch(fail);
  // An answer that isn't JSON is from another server, for example the login page of a Wi-Fi network.
  const answer = (await response.json().catch(fail)) as SignedInWaiter & ApiError;
  if (!response.ok) throw new Error(answer.error || 'Erro ao autenticar');
  return answer;
}
