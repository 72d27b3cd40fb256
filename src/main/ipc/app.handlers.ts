export function registerAppHandlers(): void {}
