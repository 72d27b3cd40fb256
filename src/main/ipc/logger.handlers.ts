export function registerLoggerHandlers(): void {}
