/** Nothing is connected that the queue's changes could go to; they wait in their table. */
export function startSyncWorker(): void {}
