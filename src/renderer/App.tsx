import { IpcChannel } from '@shared/types/ipc.types';
import { useEffect, useState } from 'react';
import { HashRouter } from 'react-router';

import { CatalogSyncProgressModal } from './components/modals/CatalogSyncProgressModal';
import { ConfirmModal } from './components/modals/ConfirmModal';
import { ErrorBoundary } from './components/shared/ErrorBoundary';
import { useIpc } from './lib/ipc';
import { AppRoutes, FirstRunRoutes } from './routes';
import { useAuthStore } from './stores/auth-store';
import { LoadingScreen, Toaster } from './ui';

export function App() {
  const [isFirstRun, setIsFirstRun] = useFirstRun();
  if (isFirstRun === undefined) return <LoadingScreen />;
  return (
    <ErrorBoundary>
      <HashRouter>
        <Toaster />
        <ConfirmModal />
        <CatalogSyncProgressModal />
        {isFirstRun ? <FirstRunRoutes onComplete={() => setIsFirstRun(false)} /> : <AppRoutes />}
      </HashRouter>
    </ErrorBoundary>
  );
}

/** Whether the wizard is due; undefined while nobody knows yet. */
function useFirstRun() {
  const { user, initialize } = useAuthStore();
  const { invoke } = useIpc();
  const [isFirstRun, setIsFirstRun] = useState<boolean>();

  useEffect(() => {
    void initialize()
      .then(() => invoke(IpcChannel.AUTH_CHECK_ONBOARD))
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
