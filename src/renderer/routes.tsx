import { type ComponentType, lazy, type ReactNode } from 'react';
import { Navigate, type RouteObject, useLocation, useOutletContext } from 'react-router';

import { App, type AppContext } from './App';
import { AppLayout } from './components/layout/AppLayout';
import { AuthGuard } from './components/shared/AuthGuard';
import { ErrorBoundary } from './components/shared/ErrorBoundary';
import { isDesktop } from './lib/desktop';
import { signInPath } from './lib/sign-in';
import { useBirthdayGreeting } from './lib/useBirthdayGreeting';
import { MANAGEMENT_PAGES, useMayManage } from './lib/useMayManage';
import { Button, EmptyState } from './ui';

const LoginPage = lazy(() => import('./pages/Login'));
const OnboardPage = lazy(() => import('./pages/Onboard')) as ComponentType<{ onComplete: () => void }>;
const KitchenPage = lazy(() => import('./pages/Kitchen'));
const RemotePosLoginPage = lazy(() => import('./pages/PDVRemoto'));

/** The pages inside AppLayout. Each page's code is loaded when the page is first opened. */
const LOADERS: Record<string, () => Promise<{ default: ComponentType }>> = {
  '/': () => import('./pages/Orders'),
  '/orders': () => import('./pages/Orders'),
  '/pos': () => import('./pages/POS'),
  '/tables': () => import('./pages/Tables'),
  '/conversations': () => import('./pages/Conversations'),
  '/menu': () => import('./pages/Menu'),
  '/customers': () => import('./pages/Customers'),
  '/stock': () => import('./pages/Stock'),
  '/reports': () => import('./pages/Reports'),
  '/disputes': () => import('./pages/Disputes'),
  '/settings': () => import('./pages/Settings'),
  '/financial': () => import('./pages/Financial'),
};

// Start loading the requested page at once, while the session is still being checked.
const [requestedPath = ''] = location.hash.slice(1).split('?');
void LOADERS[requestedPath || '/']?.().catch(() => {});

const to = (path: string) => <Navigate to={path} replace />;

/**
 * Routes are objects, not `<Routes>` elements, so that `useNavigate` returns a stable function and effects that depend
 * on it don't rerun.
 */
export const ROUTES: RouteObject[] = [
  {
    element: <App />,
    children: [
      { path: '/onboard', element: <FirstRun /> },
      { path: '/login', element: isDesktop() ? <LoginPage /> : <RemoteSignIn /> },
      { path: '/kitchen', element: <KitchenDisplay /> },
      { path: '/pdvremoto/login', element: <RemotePosLoginPage /> },
      { path: '/pdvremoto', element: to('/') },
      {
        element: (
          <AuthGuard>
            <MainWindow />
          </AuthGuard>
        ),
        children: [
          ...Object.entries(LOADERS).map(([path, load]) => ({ path, element: inBoundary(path, lazy(load)) })),
          { path: '*', element: <UnknownPage /> },
        ],
      },
    ],
  },
];

/**
 * Shows management pages only to managers. Also catches a page's errors, so that the sidebar and the header still work.
 */
function inBoundary(path: string, Page: ComponentType): ReactNode {
  return (
    <ErrorBoundary key={path}>
      {MANAGEMENT_PAGES.includes(path) ? (
        <ForManagers>
          <Page />
        </ForManagers>
      ) : (
        <Page />
      )}
    </ErrorBoundary>
  );
}

function ForManagers({ children }: { children: ReactNode }) {
  return useMayManage() ? children : to('/');
}

function MainWindow() {
  useBirthdayGreeting();
  return <AppLayout />;
}

function FirstRun() {
  const { endFirstRun } = useOutletContext<AppContext>();
  return <OnboardPage onComplete={endFirstRun} />;
}

function KitchenDisplay() {
  if (isDesktop()) return <KitchenPage />;
  return (
    <AuthGuard>
      <KitchenPage />
    </AuthGuard>
  );
}

/**
 * Redirects to the sign-in page for browsers, which differs from that of the desktop program. `state` contains the page
 * to open after signing in.
 */
function RemoteSignIn() {
  const { state } = useLocation() as { state: unknown };
  return <Navigate to={signInPath()} replace state={state} />;
}

function UnknownPage() {
  return (
    <EmptyState
      title="Página não encontrada"
      description="O endereço aberto não leva a nenhuma tela."
      action={<Button onClick={() => (location.hash = '/orders')}>Ir para Pedidos</Button>}
    />
  );
}
