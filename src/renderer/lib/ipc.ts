import type { Invoke, Subscribe } from '@shared/channels';
import type { Failure } from '@shared/types/outcome';

import { useAuthStore } from '../stores/auth-store';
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

async function post(token: string | null, channel: string, args: unknown[]) {
  const response = await fetch('/api/kitchen-ipc', {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${token ?? ''}` },
    body: JSON.stringify({ channel, args }),
  }).catch((cause: unknown) => {
    throw new Error('Sem conexão com o ZarnFood', { cause });
  });
  if (response.ok) {
    // A handler that returns nothing may answer with an empty body.
    const body = await response.text();
    return body ? JSON.parse(body) : undefined;
  }
  // Expired, or somebody was dismissed: the page asked for comes back after the next sign-in.
  if (response.status === 401 && token && token === sessionToken()) useAuthStore.getState().logout();
  const answer = (await response.json().catch(() => null)) as Partial<Failure> | null;
  const error = answer?.error || 'IPC Web Fallback falhou';
  throw response.status < 500 ? new RequestRefused({ success: false, error, code: answer?.code }) : new Error(error);
}

const sessionToken = () => useAuthStore.getState().token;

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
