/**
 * Creates the timer that updates the kitchen display's clock and waiting times. It runs in a worker, because browsers
 * slow down a page's own timers while the page is in the background. Post the message 'start' to start it.
 */
export const createKitchenWorker = (options?: { name: string }): Worker =>
  new Worker(new URL('./kitchen.worker.ts', import.meta.url), { type: 'module', name: options?.name });
