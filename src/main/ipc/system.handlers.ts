export function registerSystemHandlers(): void {}
