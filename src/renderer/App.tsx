import { IpcChannel } from '@shared/types/ipc.types';
import { Suspense, useEffect, useState } from 'react';
import { Navigate, Outlet, useLocation } from 'react-router';

import { CatalogSyncProgressModal } from './components/modals/CatalogSyncProgressModal';
import { ConfirmModal } from './components/modals/ConfirmModal';
import { ErrorBoundary } from './components/shared/ErrorBoundary';
import { isDesktop } from './lib/desktop';
import { useIpc } from './lib/ipc';
import { useAuthStore } from './stores/auth-store';
import { LoadingScreen, Toaster } from './ui';

export function App() {
  const [isFirstRun, setIsFirstRun] = useFirstRun();
  const { pathname } = useLocation();
  if (isFirstRun === undefined) return <LoadingScreen />;
  return (
    <ErrorBoundary>
      <Toaster />
      <ConfirmModal />
      <CatalogSyncProgressModal />
      {isFirstRun && pathname !== '/onboard' && pathname !== '/login' ? (
        // Open the setup wizard, because this computer has no user account. The sign-in page stays allowed for
        // restaurants with an account in the cloud.
        <Navigate to="/onboard" replace />
      ) : !isFirstRun && pathname === '/onboard' ? (
        <Navigate to="/login" replace />
      ) : (
        <Suspense fallback={<LoadingScreen />}>
          <Outlet context={{ endFirstRun: () => setIsFirstRun(false) } satisfies AppContext} />
        </Suspense>
      )}
    </ErrorBoundary>
  );
}

export interface AppContext {
  endFirstRun: () => void;
}

/**
 * Returns `isFirstRun` and its setter. `isFirstRun` is true if the setup wizard must run first, and undefined until the
 * back end has answered.
 */
function useFirstRun() {
  const { user, initialize } = useAuthStore();
  const { invoke } = useIpc();
  const [isFirstRun, setIsFirstRun] = useState<boolean>();

  useEffect(() => {
    void initialize()
      // Only the program's own window may send this request before a user has signed in.
      .then(() => isDesktop() && invoke(IpcChannel.AUTH_CHECK_ONBOARD))
      .then(setIsFirstRun)
      .catch((error: unknown) => {
        console.error('Failed to check onboarding:', error);
        setIsFirstRun(false);
      });
  }, [initialize, invoke]);

  // After a sign-in, this computer has a user account, so don't show the setup wizard from then on.
  const [lastUser, setLastUser] = useState(user);
  if (user !== lastUser) {
    setLastUser(user);
    if (user) setIsFirstRun(false);
  }

  return [isFirstRun, setIsFirstRun] as const;
}
