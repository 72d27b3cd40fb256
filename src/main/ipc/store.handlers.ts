export function registerStoreHandlers(): void {}
