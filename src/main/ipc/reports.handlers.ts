export function registerReportsHandlers(): void {}
