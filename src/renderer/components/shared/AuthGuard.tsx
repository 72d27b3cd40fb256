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
  /** The roles that may open the pages. By default, all signed-in users may. */
  allowedRoles?: readonly string[];
  children: ReactNode;
}

/** Shows `children` only if the back end accepts the session. Otherwise the sign-in page opens first. */
export function AuthGuard({ allowedRoles, children }: AuthGuardProps) {
  const { user, token, initialized, initialize } = useAuthStore();
  const [checking, setChecking] = useState(true);
  const location = useLocation();

  useEffect(() => {
    if (!initialized) {
      void initialize();
      return;
    }
    let isCancelled = false;
    void checkSession().then(() => {
      if (!isCancelled) setChecking(false);
    });
    return () => {
      isCancelled = true;
    };
  }, [initialized, initialize]);

  if (checking) return <LoadingScreen />;
  if (!token || !user) return <Navigate to={signInPath()} replace state={{ from: location }} />;
  if (allowedRoles && !allowedRoles.includes(user.role)) return <Navigate to="/" replace />;
  return children;
}

async function checkSession(): Promise<void> {
  const { token, user, logout } = useAuthStore.getState();
  if (!token) {
    if (isDesktop()) await signInSilently('Sem token local');
    return;
  }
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

/** Signs in with the e-mail and password that were saved at an earlier sign-in. Returns true if that worked. */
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

/** Updates the signed-in user's data. If the user has chosen to stay signed in, the session stays stored. */
function confirmSession(user: SessionUser, token: string): void {
  const { setAuth, persisted } = useAuthStore.getState();
  setAuth(user, token, persisted);
}
