import type { Invoke, Subscribe } from '@shared/channels';
import type { Failure } from '@shared/types/outcome';
import { parseJson } from '@shared/utils/json';
import { NEXT_TOKEN } from '@shared/waiter-api';

import { useAuthStore } from '../stores/auth-store';
import { abortAfter } from './abort-after';
import { browserSession } from './browser-session';
import { RequestRefused } from './errors';

export interface IpcClient {
  /** Sends a request to the back end. The response may be `{ success: false }`, which `orThrow` turns into an error. */
  invoke: Invoke;
  /**
   * Listens to an event until the returned function is called. Browsers on the network receive no events, and must
   * poll.
   */
  on: Subscribe;
}

const createInvoke =
  (readToken: () => string | null): Invoke =>
  (channel, ...args) =>
    window.desktop ? window.desktop.invoke(channel, ...args) : post(readToken(), channel, args);

const STATUS_CHECK_MS = 10_000;

/**
 * There is no timeout, because some requests take minutes. Instead, the request is aborted once `/status` can't be
 * reached.
 */
async function send(request: RequestInit): Promise<{ response: Response; text: string }> {
  const controller = new AbortController();
  const checkHub = () => {
    fetch('/status', { cache: 'no-store', signal: abortAfter(STATUS_CHECK_MS) }).catch(() => controller.abort());
  };
  const timer = setInterval(checkHub, STATUS_CHECK_MS);
  try {
    const response = await fetch('/api/kitchen-ipc', { ...request, signal: controller.signal });
    return { response, text: await response.text() };
  } catch (cause) {
    throw new Error('Sem conexão com o sistema. Confira a rede.', { cause });
  } finally {
    clearInterval(timer);
  }
}

async function post(token: string | null, channel: string, args: unknown[]) {
  const { response, text } = await send({
    method: 'POST',
    headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${token ?? ''}` },
    body: JSON.stringify({ channel, args }),
  });
  const next = response.headers.get(NEXT_TOKEN);
  if (next) renewSession(next, token);
  // The body is empty if the handler returns nothing.
  if (response.ok) return text ? JSON.parse(text) : undefined;
  // The session has expired or the user was removed, so sign out, unless someone has signed in again since the request
  // was sent.
  if (response.status === 401 && token && token === authStoreToken()) useAuthStore.getState().logout();
  const answer = parseJson(text) as Partial<Failure> | null;
  const error = answer?.error || 'IPC Web Fallback falhou';
  throw response.status < 500 ? new RequestRefused({ success: false, error, code: answer?.code }) : new Error(error);
}

const authStoreToken = () => useAuthStore.getState().token;

/**
 * Stores the new session token that came with a response. Does nothing if the session has changed since the request was
 * sent.
 */
function renewSession(next: string, last: string | null): void {
  const { user, token } = useAuthStore.getState();
  if (!user || token !== last) return;
  useAuthStore.setState({ token: next });
  if (browserSession.token() === last) browserSession.keep(user, next);
}

/** The client for code outside React components, such as `useAuthStore`. Components use `useIpc`. */
export const ipcClient: IpcClient = {
  // Reads the token from the browser session first, because the auth store has none yet while the page loads.
  invoke: createInvoke(() => browserSession.token() ?? authStoreToken()),
  on(event, callback) {
    if (window.desktop) return window.desktop.on(event, callback);
    console.warn(`[IPC Web] Escuta de eventos para "${event}" não implementada via HTTP. Use Polling ou SSE.`);
    return () => {};
  },
};

const componentClient: IpcClient = {
  invoke: createInvoke(authStoreToken),
  on: (event, callback) => window.desktop?.on(event, callback) ?? (() => {}),
};

/** The client for components. It always returns the same object, so effects may list it as a dependency. */
export const useIpc = (): IpcClient => componentClient;
