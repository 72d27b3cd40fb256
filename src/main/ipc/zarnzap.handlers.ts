export function registerZarnZapHandlers(): void {}
