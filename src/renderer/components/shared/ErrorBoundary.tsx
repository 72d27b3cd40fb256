import { errorTracker } from '@renderer/lib/error-tracker';
import { Button } from '@renderer/ui';
import { House, RotateCw, TriangleAlert } from 'lucide-react';
import { Component, type ErrorInfo, type ReactNode } from 'react';

interface ErrorBoundaryProps {
  children: ReactNode;
  /** Shown instead of the default error screen. */
  fallback?: ReactNode | ((error: Error, reset: () => void) => ReactNode);
  fallbackTitle?: string;
}

interface ErrorBoundaryState {
  hasError: boolean;
  error: Error | null;
}

const isUnloaded = ({ message }: Error): boolean => message.includes('dynamically imported module');

/**
 * True if the program was updated while this window was open: the server's page then no longer names the script that
 * this window loaded.
 */
async function isOutdated(): Promise<boolean> {
  const script = document.querySelector('script[type=module]')?.getAttribute('src') ?? '';
  const page = await fetch(location.href)
    .then((answer) => (answer.ok ? answer.text() : script))
    .catch(() => script);
  return !page.includes(script);
}

/** Shows an error screen in place of its children if rendering them fails. The rest of the window keeps working. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, ErrorBoundaryState> {
  override state: ErrorBoundaryState = { hasError: false, error: null };

  static getDerivedStateFromError(error: Error | null): ErrorBoundaryState {
    return { hasError: true, error };
  }

  override componentDidCatch(error: Error, info: ErrorInfo) {
    void this.handle(error, info);
  }

  private async handle(error: Error, info: ErrorInfo): Promise<void> {
    if (isUnloaded(error) && (await isOutdated())) return location.reload();
    console.error('[ErrorBoundary] Erro capturado pelo boundary:', error, info.componentStack);
    void errorTracker.reportRenderError(error, info);
  }

  private readonly handleReset = () => {
    if (this.state.error && isUnloaded(this.state.error)) location.reload();
    else this.setState({ hasError: false, error: null });
  };

  private readonly handleGoHome = () => {
    this.handleReset();
    location.hash = '/orders';
  };

  override render() {
    const { children, fallback, fallbackTitle = 'Instabilidade Detectada' } = this.props;
    const { hasError, error } = this.state;
    if (!hasError) return children;
    if (typeof fallback === 'function') return fallback(error ?? new Error('Unknown Error'), this.handleReset);
    if (fallback) return fallback;
    return (
      <div role="alert" className="flex h-full min-h-90 items-center justify-center p-4">
        <div className="border-line bg-surface w-full max-w-lg rounded-xl border p-8 text-center shadow-md">
          <span className="bg-danger/10 text-danger mx-auto flex size-16 items-center justify-center rounded-full">
            <TriangleAlert aria-hidden className="size-8 animate-pulse" />
          </span>
          <h2 className="mt-4 text-xl font-bold">{fallbackTitle}</h2>
          <p className="text-muted mt-2 text-pretty">
            O diagnóstico detalhado e a ação que você estava executando foram{' '}
            <strong className="text-success">reportados automaticamente</strong> para nossa central de desenvolvimento.
          </p>
          {error?.message && (
            <pre className="bg-sunken text-danger mt-4 max-h-36 overflow-auto rounded-md p-3 text-left font-mono text-sm whitespace-pre-wrap">
              {error.message}
            </pre>
          )}
          <div className="mt-6 flex flex-wrap gap-2 *:flex-1">
            <Button icon={RotateCw} variant="primary" onClick={this.handleReset}>
              Tentar Novamente
            </Button>
            <Button icon={House} onClick={this.handleGoHome}>
              Ir para Pedidos
            </Button>
          </div>
          <p className="text-muted mt-6 flex items-center justify-center gap-2 text-xs font-semibold tracking-widest uppercase">
            <span className="bg-success size-2 animate-pulse rounded-full" />
            ZarnFood Crash Guardian
          </p>
        </div>
      </div>
    );
  }
}
