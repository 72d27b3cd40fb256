import { abortAfter } from '@renderer/lib/abort-after';
import { create } from 'zustand';

type Connection = 'good' | 'slow' | 'lost';

const SLOW_AFTER_MS = 5000;
const TRIED_AGAIN_AFTER_MS = 3000;

/** How the way to the restaurant's computer is, as the last requests found it. */
export const useConnection = create<{ connection: Connection }>()(() => ({ connection: 'good' }));

/** Calls back when the computer can be reached again, and when the phone comes out of a pocket. */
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

/**
 * Sends a request and reads its whole answer. Fails with `NoConnection` when either gets lost, or when somebody else
 * answers, as the login page of a Wi-Fi does: ours is always JSON.
 */
export async function reach(
  address: string,
  { patienceMs, ...request }: RequestInit & { patienceMs: number },
): Promise<{ ok: boolean; status: number; answer: unknown }> {
  const slow = setTimeout(() => find('slow'), SLOW_AFTER_MS);
  try {
    const response = await fetch(address, { ...request, signal: abortAfter(patienceMs) });
    const answer: unknown = await response.json();
    find('good');
    return { ok: response.ok, status: response.status, answer };
  } catch {
    if (useConnection.getState().connection !== 'lost') {
      find('lost');
      setTimeout(() => void tryAgain(), TRIED_AGAIN_AFTER_MS);
    }
    throw new NoConnection();
  } finally {
    clearTimeout(slow);
  }
}

function find(connection: Connection): void {
  // What is slow while nothing else arrives is no news.
  const isKnown = connection === 'slow' && useConnection.getState().connection === 'lost';
  if (!isKnown) useConnection.setState({ connection });
}

async function tryAgain(): Promise<void> {
  if (useConnection.getState().connection !== 'lost') return;
  try {
    const response = await fetch('/status', { cache: 'no-store', signal: abortAfter(10_000) });
    await response.json();
    find('good');
  } catch {
    setTimeout(() => void tryAgain(), TRIED_AGAIN_AFTER_MS);
  }
}
