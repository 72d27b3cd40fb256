export function registerAuthHandlers(): void {}
