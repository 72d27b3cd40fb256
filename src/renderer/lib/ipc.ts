import type { Invoke, Subscribe } from '@shared/channels';
import type { Failure } from '@shared/types/outcome';
import { parseJson } from '@shared/utils/json';
import { NEXT_TOKEN } from '@shared/waiter-api';

import { useAuthStore } from '../stores/auth-store';
import { abortAfter } from './abort-after';
import { browserSession } from './browser-session';
import { RequestRefused } from './errors';

export interface IpcClient {
  /** Sends a request to the back end. Rejects with the handler's error; `errorText` makes it readable. */
  invoke: Invoke;
  /** Hears an event of the back end until the returned function is called. Browsers hear none: they must poll. */
  on: Subscribe;
}

const createInvoke =
  (readToken: () => string | null): Invoke =>
  (channel, ...args) =>
    window.desktop ? window.desktop.invoke(channel, ...args) : post(readToken(), channel, args);

const SILENCE_MS = 10_000;

/** Reads a whole answer. Some take minutes, so what ends the wait is that the computer answers nothing else either. */
async function send(request: RequestInit): Promise<{ response: Response; text: string }> {
  const silence = new AbortController();
  const checkHub = () => {
    fetch('/status', { cache: 'no-store', signal: abortAfter(SILENCE_MS) }).catch(() => silence.abort());
  };
  const timer = setInterval(checkHub, SILENCE_MS);
  try {
    const response = await fetch('/api/kitchen-ipc', { ...request, signal: silence.signal });
    return { response, text: await response.text() };
  } catch (cause) {
    throw new Error('Sem conexão com o ZarnFood', { cause });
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
  // A handler that returns nothing may answer with an empty body.
  if (response.ok) return text ? JSON.parse(text) : undefined;
  // Expired, or somebody was dismissed: the page asked for comes back after the next sign-in.
  if (response.status === 401 && token && token === sessionToken()) useAuthStore.getState().logout();
  const answer = parseJson(text) as Partial<Failure> | null;
  const error = answer?.error || 'IPC Web Fallback falhou';
  throw response.status < 500 ? new RequestRefused({ success: false, error, code: answer?.code }) : new Error(error);
}

const sessionToken = () => useAuthStore.getState().token;

/** Somebody else may have signed in meanwhile, here or to the waiters' app in this browser. */
function renewSession(next: string, last: string | null): void {
  const { user, token } = useAuthStore.getState();
  if (!user || token !== last) return;
  useAuthStore.setState({ token: next });
  if (browserSession.token() === last) browserSession.keep(user, next);
}

/** For code outside components: stores, listeners. */
export const ipcClient: IpcClient = {
  // A session that isn't kept is known to the session store alone.
  invoke: createInvoke(() => browserSession.token() ?? sessionToken()),
  on(event, callback) {
    if (window.desktop) return window.desktop.on(event, callback);
    console.warn(`[IPC Web] Escuta de eventos para "${event}" não implementada via HTTP. Use Polling ou SSE.`);
    return () => {};
  },
};

const componentClient: IpcClient = {
  invoke: createInvoke(sessionToken),
  on: (event, callback) => window.desktop?.on(event, callback) ?? (() => {}),
};

/** For components. What it returns never changes, so effects may depend on it. */
export const useIpc = (): IpcClient => componentClient;
