export function registerStockHandlers(): void {}
