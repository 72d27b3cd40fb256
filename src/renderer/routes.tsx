import { type ComponentType, lazy, type ReactNode, Suspense } from 'react';
import { Navigate, Route, Routes, useLocation } from 'react-router';

import { AppLayout } from './components/layout/AppLayout';
import { AuthGuard } from './components/shared/AuthGuard';
import { ErrorBoundary } from './components/shared/ErrorBoundary';
import { isDesktop } from './lib/desktop';
import { signInPath } from './lib/sign-in';
import { useBirthdayGreeting } from './lib/useBirthdayGreeting';
import { Button, EmptyState, LoadingScreen } from './ui';

const LoginPage = lazy(() => import('./pages/Login'));
const OnboardPage = lazy(() => import('./pages/Onboard')) as ComponentType<{ onComplete: () => void }>;
const KitchenPage = lazy(() => import('./pages/Kitchen'));
const RemotePosLoginPage = lazy(() => import('./pages/PDVRemoto'));
const WaiterLoginPage = lazy(() => import('./pages/Comanda/Login'));
const WaiterDashboardPage = lazy(() => import('./pages/Comanda/Dashboard'));
const WaiterTableDetailPage = lazy(() => import('./pages/Comanda/TableDetail'));
const WaiterMenuPage = lazy(() => import('./pages/Comanda/Menu'));

/** What the layout shows, each page loaded when it is first opened. */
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
const PAGES = Object.entries(LOADERS).map(([path, load]) => ({ path, Page: lazy(load) }));

// The page that the address asks for is on its way while the session is still being checked.
const [askedPath = ''] = location.hash.slice(1).split('?');
void LOADERS[askedPath || '/']?.().catch(() => {});

const loading = (page: ReactNode) => <Suspense fallback={<LoadingScreen />}>{page}</Suspense>;
const to = (path: string) => <Navigate to={path} replace />;

/** Until somebody can sign in, only the wizard and the sign-in page are there. */
export function FirstRunRoutes({ onComplete }: { onComplete: () => void }) {
  return loading(
    <Routes>
      <Route path="/onboard" element={<OnboardPage onComplete={onComplete} />} />
      <Route path="/login" element={<LoginPage />} />
      <Route path="*" element={to('/onboard')} />
    </Routes>,
  );
}

export function AppRoutes() {
  return loading(
    <Routes>
      <Route path="/onboard" element={to('/login')} />
      <Route path="/login" element={isDesktop() ? <LoginPage /> : <RemoteSignIn />} />
      <Route path="/kitchen" element={<KitchenDisplay />} />
      <Route path="/pdvremoto/login" element={<RemotePosLoginPage />} />
      <Route path="/pdvremoto" element={to('/')} />
      <Route path="/comanda/login" element={<WaiterLoginPage />} />
      <Route path="/comanda/dashboard" element={<WaiterDashboardPage />} />
      <Route path="/comanda/table/:number" element={<WaiterTableDetailPage />} />
      <Route path="/comanda/table/:number/menu" element={<WaiterMenuPage />} />
      <Route path="/comanda" element={to('/comanda/login')} />
      <Route
        path="*"
        element={
          <AuthGuard>
            <MainRoutes />
          </AuthGuard>
        }
      />
    </Routes>,
  );
}

/** The pages of the main window. One that fails leaves the sidebar and the header in use. */
function MainRoutes() {
  useBirthdayGreeting();
  return (
    <Routes>
      <Route element={<AppLayout />}>
        {PAGES.map(({ path, Page }) => (
          <Route
            key={path}
            path={path}
            element={
              <ErrorBoundary key={path}>
                <Page />
              </ErrorBoundary>
            }
          />
        ))}
        <Route path="*" element={<UnknownPage />} />
      </Route>
    </Routes>
  );
}

/** The kitchen's window needs no sign-in; a browser's requests are refused without one. */
function KitchenDisplay() {
  if (isDesktop()) return <KitchenPage />;
  return (
    <AuthGuard>
      <KitchenPage />
    </AuthGuard>
  );
}

/** Keeps in mind which page was asked for. */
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
