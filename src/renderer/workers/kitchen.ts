/** The kitchen display's timer. It runs in a worker, because browsers slow down the timers of background pages. */
export const createKitchenWorker = (options?: { name: string }): Worker =>
  new Worker(new URL('./kitchen.worker.ts', import.meta.url), { type: 'module', name: options?.name });
