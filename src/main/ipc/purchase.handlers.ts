export function registerPurchaseHandlers(): void {}
