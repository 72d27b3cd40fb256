/** A clock for the kitchen display. The browser slows down the timers of a page in the background, but not a worker's. */
export const createKitchenWorker = (options?: { name: string }): Worker =>
  new Worker(new URL('./kitchen.worker.ts', import.meta.url), { type: 'module', name: options?.name });
