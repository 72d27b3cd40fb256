/**
 * Creates a worker that sends the kitchen display a message every second. Browsers slow down the timers of a page in
 * the background, but not those of a worker.
 */
export const createKitchenWorker = (options?: { name: string }): Worker =>
  new Worker(new URL('./kitchen.worker.ts', import.meta.url), { type: 'module', name: options?.name });
