import { abortAfter } from '@renderer/lib/abort-after';
import { create } from 'zustand';

type Connection = 'good' | 'slow' | 'lost';

const SLOW_AFTER_MS = 5000;
const RETRY_AFTER_MS = 3000;

/** The state of the connection to the restaurant's computer. Each request updates it. */
export const useConnection = create<{ connection: Connection }>()(() => ({ connection: 'good' }));

/**
 * Calls `callback` whenever the restaurant's computer can be reached again, and whenever this page becomes visible
 * again. Returns a function that stops this.
 */
export function onReturn(callback: () => void): () => void {
  const stop = useConnection.subscribe((now, before) => {
    if (before.connection === 'lost' && now.connection !== 'lost') callback();
  });
  const onVisible = () => document.visibilityState === 'visible' && callback();
  document.addEventListener('visibilitychange', onVisible);
  return () => {
    stop();
    document.removeEventListener('visibilitychange', onVisible);
  };
}

export class NoConnection extends Error {
  constructor() {
    super('Sem conexão com o sistema. Tente de novo.');
  }
}

/** Sends a request and reads its answer. Throws `NoConnection` if no answer in JSON comes. */
export async function reach(
  address: string,
  { timeoutMs, ...request }: RequestInit & { timeoutMs: number },
): Promise<{ ok: boolean; status: number; answer: unknown }> {
  const slow = setTimeout(() => setConnection('slow'), SLOW_AFTER_MS);
  try {
    const response = await fetch(address, { ...request, signal: abortAfter(timeoutMs) });
    // Throws if the answer isn't JSON, such as a Wi-Fi network's login page. The connection then counts as lost.
    const answer: unknown = await response.json();
    setConnection('good');
    return { ok: response.ok, status: response.status, answer };
  } catch {
    if (useConnection.getState().connection !== 'lost') {
      setConnection('lost');
      setTimeout(() => void checkConnection(), RETRY_AFTER_MS);
    }
    throw new NoConnection();
  } finally {
    clearTimeout(slow);
  }
}

function setConnection(connection: Connection): void {
  // A slow request doesn't change `lost` to `slow`, because only an answer proves that the connection is back.
  const isStillLost = connection === 'slow' && useConnection.getState().connection === 'lost';
  if (!isStillLost) useConnection.setState({ connection });
}

async function checkConnection(): Promise<void> {
  if (useConnection.getState().connection !== 'lost') return;
  try {
    const response = await fetch('/status', { cache: 'no-store', signal: abortAfter(10_000) });
    await response.json();
    setConnection('good');
  } catch {
    setTimeout(() => void checkConnection(), RETRY_AFTER_MS);
  }
}
