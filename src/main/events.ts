import type { EventName, Events } from '@shared/channels';

type Listener = <E extends EventName>(event: E, payload: Events[E]) => void;

const listeners = new Set<Listener>();

/** Call this after the commit, so that listeners read the new data. */
export function announce<E extends EventName>(event: E, payload: Events[E]): void {
  for (const listener of listeners) {
    try {
      listener(event, payload);
    } catch (error) {
      console.error(`[Events] Falha ao anunciar ${event}:`, error);
    }
  }
}

export function onAnnounce(listener: Listener): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}
