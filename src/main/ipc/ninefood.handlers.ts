export function registerNineFoodHandlers(): void {}
