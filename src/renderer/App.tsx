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

/** What every page has around it, the wizard and the kitchen display too. */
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
        // Until somebody can sign in, only the wizard and the sign-in page are there.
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

/** Whether the wizard is due; undefined while nobody knows yet. */
function useFirstRun() {
  const { user, initialize } = useAuthStore();
  const { invoke } = useIpc();
  const [isFirstRun, setIsFirstRun] = useState<boolean>();

  useEffect(() => {
    void initialize()
      // A browser can't run the wizard, and may not ask before its sign-in.
      .then(() => isDesktop() && invoke(IpcChannel.AUTH_CHECK_ONBOARD))
      .then(setIsFirstRun)
      .catch((error: unknown) => {
        console.error('Failed to check onboarding:', error);
        setIsFirstRun(false);
      });
  }, [initialize, invoke]);

  // Whoever is signed in has the first run behind them.
  const [greeted, setGreeted] = useState(user);
  if (user !== greeted) {
    setGreeted(user);
    if (user) setIsFirstRun(false);
  }

  return [isFirstRun, setIsFirstRun] as const;
}
