import mark from '@renderer/assets/mark.svg';
import { BrandPanel } from '@renderer/components/shared/BrandPanel';
import { errorText } from '@renderer/lib/errors';
import { useIpc } from '@renderer/lib/ipc';
import { useReturnPath } from '@renderer/lib/sign-in';
import { takeFocus } from '@renderer/lib/take-focus';
import { useTakesLong } from '@renderer/lib/useTakesLong';
import { useAuthStore } from '@renderer/stores/auth-store';
import { Button, Checkbox, Field, IconButton, Notice, Spinner, TextInput, toast } from '@renderer/ui';
import type { MenuChoice } from '@shared/channels/auth';
import { IpcChannel } from '@shared/types/ipc.types';
import { Eye, EyeOff, Lock, Mail } from 'lucide-react';
import { useRef, useState } from 'react';
import { useNavigate } from 'react-router';

import { Keypad } from './Keypad';
import { isQuestion, MenuQuestion, type OpenQuestion } from './MenuQuestion';

export default function LoginPage() {
  return (
    <main className="bg-surface flex h-full">
      <BrandPanel caption="Operações & IA" className="hidden w-5/12 max-w-2xl md:flex lg:p-12">
        <div className="my-auto py-8">
          <h2 className="text-2xl font-bold text-balance lg:text-3xl">
            A central do seu restaurante, conectada e inteligente.
          </h2>
          <p className="mt-5 max-w-prose text-pretty lg:text-lg">
            Gerencie atendimentos automáticos por IA via WhatsApp, pedidos oficiais do iFood, painéis de cozinha (KDS) e
            fluxos financeiros em uma única plataforma unificada.
          </p>
        </div>
        <p className="text-sm font-medium tracking-wide">VERSÃO 1.2.0 • TERMINAL SEGURO</p>
      </BrandPanel>

      <div className="flex flex-1 overflow-y-auto p-6">
        <div className="m-auto w-full max-w-md">
          <img src={mark} alt="ZarnFood" className="mb-6 size-14 md:hidden" />
          <h1 className="text-2xl font-bold">Login de Acesso</h1>
          <p className="text-muted mt-1 mb-5">Informe suas credenciais de operador do sistema.</p>
          <SignInForm />
        </div>
      </div>
    </main>
  );
}

function SignInForm() {
  const { invoke } = useIpc();
  const navigate = useNavigate();
  const returnPath = useReturnPath();
  const [email, setEmail] = useState('');
  const [password, setPassword] = useState('');
  const [remember, setRemember] = useState(true);
  const [error, setError] = useState('');
  const [busy, setBusy] = useState(false);
  const takesLong = useTakesLong(busy);
  const [question, setQuestion] = useState<OpenQuestion>();
  const [passwordVisible, setPasswordVisible] = useState(false);
  const [keypadShown, setKeypadShown] = useState(false);
  const passwordInput = useRef<HTMLInputElement>(null);

  async function signIn(menu?: MenuChoice) {
    setError('');
    setBusy(true);
    try {
      const { user, token, cloud } = await invoke(IpcChannel.AUTH_LOGIN, { email, password, menu });
      useAuthStore.getState().setAuth(user, token, remember);
      if (user.role === 'admin' && isQuestion(cloud)) return setQuestion(cloud);
      if (menu && cloud !== 'connected')
        toast.warning(
          'A nuvem não respondeu, e o cardápio não foi trocado. Escolha-o de novo quando entrar na próxima vez.',
        );
      else toast.success(`Bem-vindo de volta, ${user.name || 'Operador'}!`, { id: 'login' });
      void navigate(returnPath, { replace: true });
    } catch (failure) {
      setError(errorText(failure, 'Falha na autenticação'));
      toast.error('Erro de autenticação. Verifique seus dados.', { id: 'login' });
      passwordInput.current?.focus();
    } finally {
      setBusy(false);
    }
  }

  function typeOnKeypad(change: (password: string) => string) {
    setPassword(change);
    passwordInput.current?.focus();
  }

  return (
    <form
      onSubmit={(event) => {
        event.preventDefault();
        void signIn();
      }}
      className="flex flex-col gap-4"
    >
      {error && <Notice tone="danger">{error}</Notice>}

      <Field label="E-mail de Usuário">
        <TextInput
          type="email"
          name="email"
          autoComplete="username"
          ref={takeFocus}
          required
          icon={Mail}
          placeholder="operador@restaurante.com.br"
          value={email}
          onChange={setEmail}
        />
      </Field>

      <div className="relative">
        <Field label="Senha de Acesso / PIN">
          <TextInput
            ref={passwordInput}
            type={passwordVisible ? 'text' : 'password'}
            name="password"
            autoComplete="current-password"
            required
            icon={Lock}
            placeholder="******"
            value={password}
            onChange={setPassword}
            trailing={
              <IconButton
                size="sm"
                icon={passwordVisible ? EyeOff : Eye}
                label={passwordVisible ? 'Ocultar senha' : 'Mostrar senha'}
                onClick={() => setPasswordVisible(!passwordVisible)}
              />
            }
          />
        </Field>
        <span className="absolute -top-0.5 right-0">
          <button
            type="button"
            aria-expanded={keypadShown}
            onClick={() => setKeypadShown(!keypadShown)}
            className="touch-area text-brand rounded-sm text-sm font-semibold hover:underline"
          >
            {keypadShown ? 'Ocultar Teclado' : 'Teclado Numérico'}
          </button>
        </span>
      </div>

      {keypadShown && <Keypad onType={typeOnKeypad} />}

      <Checkbox label="Manter conectado" checked={remember} onChange={setRemember} className="self-start" />
      <Button type="submit" variant="primary" size="lg" fullWidth disabled={busy}>
        {busy ? (
          <>
            <Spinner /> Validando Acesso...
          </>
        ) : (
          'Entrar no Sistema'
        )}
      </Button>
      {takesLong && <output className="text-muted text-center">A internet está lenta. Aguardando a nuvem…</output>}
      {question && (
        <MenuQuestion
          question={question}
          busy={busy}
          onChoose={(menu) => void signIn(menu)}
          onPostpone={() => void navigate(returnPath, { replace: true })}
        />
      )}
    </form>
  );
}
