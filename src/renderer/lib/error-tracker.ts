import type { ErrorReport } from '@shared/channels/logger';
import { IpcChannel } from '@shared/types/ipc.types';
import type { ErrorInfo } from 'react';

interface Breadcrumb {
  type: 'click' | 'navigation' | 'routine' | 'error';
  message: string;
  timestamp: string;
  metadata?: Record<string, unknown>;
}

type ReportRequest = ErrorReport & { extraData?: Record<string, unknown> };

/** True if the back end has refused a request. Only these errors have a string as their `code`. */
const isRefusal = (value: unknown): boolean =>
  value instanceof Error && typeof (value as { code?: unknown }).code === 'string';

const PRESSABLE = 'button, a, [role="button"], input[type="submit"], input[type="button"]';
const REPEAT_AFTER_MS = 10_000;

/** Sends error reports from this window to the back end, together with the user's last clicks and pages. */
export class ErrorTracker {
  private readonly maxBreadcrumbs = 15;
  private readonly breadcrumbs: Breadcrumb[] = [];
  private readonly lastReportedHashes = new Map<string, number>();
  private initialized = false;
  private currentScreen = '/';

  init(): void {
    if (this.initialized || typeof window === 'undefined') return;
    this.initialized = true;

    document.addEventListener('click', (event) => this.recordClick(event), { capture: true, passive: true });
    window.addEventListener('hashchange', () => this.recordScreen('Navegou para'));
    this.recordScreen('Tela inicial');
    window.addEventListener('error', (event) => this.reportUncaught(event));
    window.addEventListener('unhandledrejection', ({ reason }) => this.reportRejection(reason));
    this.watchConsole();
  }

  addBreadcrumb(type: Breadcrumb['type'], message: string, metadata?: Record<string, unknown>): void {
    this.breadcrumbs.push({ type, message, timestamp: new Date().toISOString(), ...(metadata && { metadata }) });
    if (this.breadcrumbs.length > this.maxBreadcrumbs) this.breadcrumbs.shift();
  }

  /** Adds an action to the history that error reports contain. Clicks are added automatically. */
  recordAction(message: string, metadata?: Record<string, unknown>): void {
    this.addBreadcrumb('routine', message, metadata);
  }

  getCurrentScreen(): string {
    return location.hash.slice(1) || this.currentScreen || '/';
  }

  getLastAction(): string {
    return this.breadcrumbs.filter(({ type }) => type === 'click' || type === 'routine').at(-1)?.message ?? 'Navegação';
  }

  /** Sends an error report. It never rejects. The same error on the same page is sent at most once in ten seconds. */
  async report(request: ReportRequest): Promise<void> {
    try {
      const screen = request.screen || this.getCurrentScreen();
      const errorName = request.errorName || 'Error';
      const errorMessage = request.errorMessage || 'Unknown Error';
      const action = request.action || this.getLastAction();
      if (this.isRepeated(`${errorName}|${screen}|${errorMessage.slice(0, 100)}`)) return;

      this.addBreadcrumb('error', `Falha: ${errorName} - ${errorMessage.slice(0, 60)}`);
      await window.desktop?.invoke(IpcChannel.SYSTEM_REPORT_ERROR, {
        errorName,
        errorMessage,
        screen,
        action,
        stackTrace: request.stackTrace || null,
        componentStack: request.componentStack || null,
        extraData: { ...request.extraData, breadcrumbs: [...this.breadcrumbs] },
      });
    } catch (error) {
      // Don't use `console.error`: its messages are reported, too, so each failed report would cause another one.
      console.warn('[ErrorTracker] Não foi possível reportar o erro automaticamente:', error);
    }
  }

  async reportRenderError(error: unknown, info: Pick<ErrorInfo, 'componentStack'>): Promise<void> {
    const { name, message, stack } = readError(error);
    await this.report({
      errorName: name || 'RenderError',
      errorMessage: message || 'Um componente da interface falhou ao ser desenhado',
      stackTrace: stack,
      componentStack: info.componentStack,
    });
  }

  private isRepeated(key: string): boolean {
    const now = Date.now();
    const last = this.lastReportedHashes.get(key);
    if (last !== undefined && now - last < REPEAT_AFTER_MS) return true;
    this.lastReportedHashes.set(key, now);
    if (this.lastReportedHashes.size > 100) this.lastReportedHashes.clear();
    return false;
  }

  private recordClick({ target }: MouseEvent): void {
    const element = target instanceof Element && target.closest<HTMLElement>(PRESSABLE);
    if (!element) return;
    const tag = element.tagName.toLowerCase();
    const label =
      element.getAttribute('aria-label') ||
      element.title ||
      element.innerText?.trim() ||
      element.getAttribute('name') ||
      tag;
    this.addBreadcrumb('click', `Clique em: "${label.length > 50 ? `${label.slice(0, 47)}...` : label}"`, {
      tag,
      ...(element.id && { id: element.id }),
      ...(typeof element.className === 'string' && { className: element.className.slice(0, 50) }),
    });
  }

  private recordScreen(what: string): void {
    this.currentScreen = location.hash.slice(1) || '/';
    this.addBreadcrumb('navigation', `${what}: ${this.currentScreen}`);
  }

  private reportUncaught({ message, error }: ErrorEvent): void {
    // Ignore this harmless message, which browsers send when elements resize each other.
    if (message.includes('ResizeObserver loop')) return;
    const { name, stack } = readError(error);
    void this.report({
      errorName: name || 'WindowError',
      errorMessage: message || 'Erro não tratado na interface',
      stackTrace: stack,
    });
  }

  private reportRejection(reason: unknown): void {
    // The back end reports refused requests itself, if necessary.
    if (isRefusal(reason)) return;
    const { name, message, stack } = readError(reason);
    void this.report({
      errorName: name || 'UnhandledRejection',
      errorMessage: message || 'Promessa rejeitada sem tratamento',
      stackTrace: stack,
    });
  }

  /** Also reports the errors that are written to `console.error`, because pages log their failed requests there. */
  private watchConsole(): void {
    const write = console.error;
    console.error = (...line: unknown[]) => {
      write(...line);
      try {
        const text = line.map(describe).join(' ');
        if (text.startsWith('Warning:') && !text.includes('Error')) return;
        if (text.includes('React DevTools') || line.some(isRefusal)) return;
        const error = line.find((part) => part instanceof Error);
        void this.report({
          errorName: error?.name || 'RendererError',
          errorMessage: text,
          stackTrace: error?.stack ?? null,
        });
      } catch {
        // Ignore an error in this function, so that it doesn't break the page that wanted to log something.
      }
    };
  }
}

function readError(value: unknown): { name?: string; message: string; stack: string | null } {
  if (value instanceof Error) return { name: value.name, message: value.message, stack: value.stack ?? null };
  const name = (value as { name?: unknown } | null | undefined)?.name;
  return { name: typeof name === 'string' ? name : undefined, message: describe(value ?? ''), stack: null };
}

function describe(value: unknown): string {
  if (value instanceof Error) return value.message || value.name;
  if (typeof value !== 'object') return String(value);
  try {
    return JSON.stringify(value);
  } catch {
    return '[Object]';
  }
}

export const errorTracker = new ErrorTracker();
