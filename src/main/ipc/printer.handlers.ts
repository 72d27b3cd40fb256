export function registerPrinterHandlers(): void {}
