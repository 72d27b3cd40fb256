/*
 * Holds the profile dialog and its two forms, one for name and e-mail and one for the password.
 * The dialog owns the typed values and passes them down, while each form works out its own check
 * and its own change. Both hand these to a shared form, which checks, sends the change over IPC,
 * renews the session in the auth store with the answer and reports the result. A user without an
 * e-mail gets no forms, only a text and the button to sign out.
 */
import { orReason } from '@renderer/lib/errors';
import { useIpc } from '@renderer/lib/ipc';
import { signInPath } from '@renderer/lib/sign-in';
import { useAuthStore } from '@renderer/stores/auth-store';
import { Button, Dialog, Field, Tabs, TextInput, toast } from '@renderer/ui';
import type { ProfileChange, SessionUser } from '@shared/channels/auth';
import { IpcChannel } from '@shared/types/ipc.types';
import { changesOf } from '@shared/utils/changes';
import { KeyRound, LogOut, UserRound } from 'lucide-react';
import { type FormEvent, type ReactNode, useState } from 'react';
import { useNavigate } from 'react-router';

/**
 * `as const` keeps the values as literals, from which the type of the `tab` state is derived. The
 * dialog shows the password form for each value other than `data`, so a third tab needs its own
 * branch there.
 */
const TABS = [
  { value: 'data', label: 'Editar Dados', icon: UserRound },
  { value: 'security', label: 'Senha Master', icon: KeyRound },
] as const;

/**
 * The error message and the placeholder of the new password spell out this number, so change them
 * together.
 */
const MIN_PASSWORD_LENGTH = 6;

/**
 * Lets users change their name, e-mail and password, or sign out. Staff who signed in with a PIN can only sign out:
 * their id belongs to another database table, so saving would change another user's account.
 */
export function ProfileDialog({ onClose }: { onClose: () => void }) {
  const { user, logout } = useAuthStore();
  const navigate = useNavigate();
  const [tab, setTab] = useState<(typeof TABS)[number]['value']>('data');
  // The typed values live here and not in the forms, because changing the tab unmounts a form and
  // would lose them. The user's data is only read when the dialog mounts, so a renewed session
  // doesn't overwrite what is being typed.
  const [data, setData] = useState({ name: user?.name ?? '', email: user?.email ?? '' });
  const [passwords, setPasswords] = useState(NO_PASSWORDS);

  function signOut() {
    onClose();
    logout();
    void navigate(signInPath());
    toast.success('Desconectado com sucesso!');
  }

  return (
    <Dialog
      title={user?.email ? 'Perfil do Administrador' : user?.name}
      description={user?.email ? 'Gerenciamento de Conta' : 'Sessão da Equipe'}
      onClose={onClose}
      closeOnBackdrop
      footer={
        <>
          {user?.email && <span className="text-muted mr-auto self-center text-sm">Sessão Administrador</span>}
          <Button icon={LogOut} onClick={signOut} className="text-danger">
            Desconectar / Sair
          </Button>
        </>
      }
    >
      {user?.email ? (
        <Tabs tabs={TABS} value={tab} onChange={setTab} label="Perfil">
          {tab === 'data' ? (
            <DataForm user={user} data={data} onChange={setData} />
          ) : (
            <PasswordForm user={user} passwords={passwords} onChange={setPasswords} />
          )}
        </Tabs>
      ) : (
        <p>
          Você entrou com o seu PIN. Para mudar o seu nome ou o PIN, peça ao gerente: Configurações &gt; Equipe &amp;
          Comanda.
        </p>
      )}
    </Dialog>
  );
}

interface ProfileFormProps {
  /** Returns the message to show if the form can't be sent yet, otherwise false. */
  check: () => string | false;
  /**
   * Built anew on each render from the typed values. A submit sends the one from the render in
   * which it happened.
   */
  change: ProfileChange;
  texts: { submit: string; done: string; failed: string };
  /**
   * Runs only after a successful save, before the success message.
   */
  onSaved?: () => void;
  children: ReactNode;
}

function ProfileForm({ check, change, texts, onSaved, children }: ProfileFormProps) {
  const { invoke } = useIpc();
  const [saving, setSaving] = useState(false);

  async function save(event: FormEvent) {
    event.preventDefault();
    // Stops a second submit, for example by the Enter key, while the first one is still waiting
    // for its answer.
    if (saving) return;
    const problem = check();
    if (problem) return toast.invalid(problem);
    setSaving(true);
    const answer = await orReason(invoke(IpcChannel.AUTH_UPDATE_PROFILE, change), texts.failed);
    setSaving(false);
    // Without an answer, the session and the typed values stay as they were, so the user can
    // correct them and try again.
    if (!answer) return;
    // The store is read through `getState()` because this runs in an event handler after an
    // `await`, where the current store is wanted and no subscription is needed.
    useAuthStore.getState().renew(answer);
    onSaved?.();
    toast.success(texts.done);
  }

  return (
    <form onSubmit={(event) => void save(event)} className="flex flex-col gap-4">
      {children}
      <Button type="submit" variant="primary" loading={saving} className="mt-1 self-end">
        {texts.submit}
      </Button>
    </form>
  );
}

interface FormProps<Values> {
  user: SessionUser;
  onChange: (values: Values) => void;
}

function DataForm({
  user,
  data,
  onChange,
}: FormProps<{ name: string; email: string }> & { data: { name: string; email: string } }) {
  // The trimmed values are checked and sent, but the inputs show the raw ones. Otherwise the space
  // after "Ana" would vanish before the user could type "Lima". A name of spaces only becomes
  // empty and is refused.
  const name = data.name.trim();
  const email = data.email.trim();
  // Send only what was edited. Otherwise an old value could replace one that another window has stored meanwhile.
  const changes = changesOf(user, { name, email });
  return (
    <ProfileForm
      check={() => (!name || !email) && 'Preencha nome e e-mail'}
      // Without a new e-mail, always send the name, because the central server might refuse an empty request.
      change={{ userId: user.id, name: changes.email ? changes.name : name, email: changes.email }}
      texts={{
        submit: 'Salvar Alterações',
        done: 'Dados atualizados com sucesso!',
        failed: 'Erro ao atualizar dados',
      }}
    >
      <Field label="Nome Completo">
        <TextInput
          required
          placeholder="Seu Nome"
          autoComplete="name"
          value={data.name}
          onChange={(typed) => onChange({ ...data, name: typed })}
        />
      </Field>
      <Field label="E-mail da Conta">
        <TextInput
          required
          type="email"
          placeholder="nome@restaurante.com.br"
          autoComplete="email"
          value={data.email}
          onChange={(typed) => onChange({ ...data, email: typed })}
        />
      </Field>
    </ProfileForm>
  );
}

/**
 * Serves as the initial state, as the type of the password values and as the value that clears the
 * form after a save.
 */
const NO_PASSWORDS = { current: '', next: '', confirmation: '' };

/**
 * Each `key` must be a key of `NO_PASSWORDS`, because it selects the value to show and the one to
 * replace. The remaining properties go straight to the input.
 */
const PASSWORD_FIELDS = [
  { key: 'current', label: 'Senha Master Atual', placeholder: '******', autoComplete: 'current-password' },
  { key: 'next', label: 'Nova Senha', placeholder: 'Mín. 6 caracteres', autoComplete: 'new-password' },
  { key: 'confirmation', label: 'Confirmar Nova Senha', placeholder: '******', autoComplete: 'new-password' },
] as const;

function PasswordForm({
  user,
  passwords,
  onChange,
}: FormProps<typeof NO_PASSWORDS> & { passwords: typeof NO_PASSWORDS }) {
  const { current, next, confirmation } = passwords;

  // Reports the first problem found: an empty field, then the length, then the comparison. "abcde"
  // fails with 5 characters; "abcdef" confirmed as "abcdeg" passes the length but fails the
  // comparison. If all is well, the last line gives `false`, which lets the form be sent.
  // Passwords aren't trimmed, so spaces count.
  function findProblem() {
    if (!current || !next || !confirmation) return 'Preencha todos os campos de senha';
    if (next.length < MIN_PASSWORD_LENGTH) return 'A nova senha deve ter no mínimo 6 caracteres';
    return next !== confirmation && 'A nova senha e a confirmação não coincidem';
  }

  return (
    <ProfileForm
      check={findProblem}
      change={{ userId: user.id, oldPassword: current, newPassword: next }}
      texts={{
        submit: 'Atualizar Senha Master',
        done: 'Senha atualizada com sucesso!',
        failed: 'Erro ao atualizar senha',
      }}
      onSaved={() => onChange(NO_PASSWORDS)}
    >
      {PASSWORD_FIELDS.map(({ key, label, ...field }) => (
        <Field key={key} label={label}>
          <TextInput
            {...field}
            required
            type="password"
            value={passwords[key]}
            onChange={(typed) => onChange({ ...passwords, [key]: typed })}
          />
        </Field>
      ))}
    </ProfileForm>
  );
}
