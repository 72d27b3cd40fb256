export function registerBackupHandlers(): void {}
