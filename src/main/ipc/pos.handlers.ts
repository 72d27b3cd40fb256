export function registerPosHandlers(): void {}
