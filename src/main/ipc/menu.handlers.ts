export function registerMenuHandlers(): void {}
