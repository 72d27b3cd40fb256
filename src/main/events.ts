import type { EventName, Events } from '@shared/channels';

type Listener = <E extends EventName>(event: E, payload: Events[E]) => void;

const listeners = new Set<Listener>();

/**
 * Tells every open window, and whoever else listens, that something happened. Call it after the commit:
 * a listener's failure is logged and never reaches the caller.
 */
export function announce<E extends EventName>(event: E, payload: Events[E]): void {
  for (const listener of listeners) {
    try {
      listener(event, payload);
    } catch (error) {
      console.error(`[Events] Falha ao anunciar ${event}:`, error);
    }
  }
}

/** Returns what ends the subscription. */
export function onAnnounce(listener: Listener): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}
