import { isDesktop } from '@renderer/lib/desktop';
import { ipcClient } from '@renderer/lib/ipc';
import { signInPath } from '@renderer/lib/sign-in';
import { useAuthStore } from '@renderer/stores/auth-store';
import { LoadingScreen } from '@renderer/ui';
import type { SessionUser } from '@shared/channels/auth';
import { IpcChannel } from '@shared/types/ipc.types';
import { type ReactNode, useEffect, useState } from 'react';
import { Navigate, useLocation } from 'react-router';

interface AuthGuardProps {
  /** Whom the pages are for; everybody who is signed in, by default. */
  allowedRoles?: readonly string[];
  children: ReactNode;
}

/** Draws its pages only for somebody whom the back end knows; everybody else signs in first, and comes back here. */
export function AuthGuard({ allowedRoles, children }: AuthGuardProps) {
  const { user, token, initialized, initialize } = useAuthStore();
  const [checking, setChecking] = useState(true);
  const location = useLocation();

  useEffect(() => {
    if (!initialized) {
      void initialize();
      return;
    }
    let left = false;
    void checkSession().then(() => {
      if (!left) setChecking(false);
    });
    return () => {
      left = true;
    };
  }, [initialized, initialize]);

  if (checking) return <LoadingScreen />;
  if (!token || !user) return <Navigate to={signInPath()} replace state={{ from: location }} />;
  if (allowedRoles && !allowedRoles.includes(user.role)) return <Navigate to="/" replace />;
  return children;
}

/** Leaves in the session store a user whom the back end has just confirmed, or nobody. */
async function checkSession(): Promise<void> {
  const { token, user, logout } = useAuthStore.getState();
  if (!token) {
    if (isDesktop()) await signInSilently('Sem token local');
    return;
  }
  // Without a user's id, a browser's kept session is of no use.
  if (!isDesktop() && !user?.id) return logout();
  try {
    const check = await ipcClient.invoke(IpcChannel.AUTH_VALIDATE_TOKEN, { token });
    if (check.valid) return confirmSession(check.user, token);
    if (isDesktop() && (await signInSilently('Token inválido'))) return;
  } catch (error) {
    console.error('[AuthGuard] Erro na validação:', error);
  }
  logout();
}

/** The back end signs in with the password it has kept, if there is one. */
async function signInSilently(reason: string): Promise<boolean> {
  console.info(`[AuthGuard] ${reason}. Tentando login silencioso...`);
  try {
    const answer = await ipcClient.invoke(IpcChannel.AUTH_SILENT_LOGIN);
    if (!answer.success) return false;
    console.info('[AuthGuard] Login silencioso executado com sucesso:', answer.user.email);
    useAuthStore.getState().setAuth(answer.user, answer.token, true);
    return true;
  } catch (error) {
    console.error('[AuthGuard] Erro no login silencioso:', error);
    return false;
  }
}

/** The session is kept for the next start only if it was before. */
function confirmSession(user: SessionUser, token: string): void {
  const { setAuth, persisted } = useAuthStore.getState();
  setAuth(user, token, persisted);
}
