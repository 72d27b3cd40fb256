/**
 * Creates a worker that sends the kitchen display a message every second, so that its clock and waiting times are
 * updated. A timer in the page itself wouldn't do: browsers slow it down while the page is in the background.
 */
export const createKitchenWorker = (options?: { name: string }): Worker =>
  new Worker(new URL('./kitchen.worker.ts', import.meta.url), { type: 'module', name: options?.name });
