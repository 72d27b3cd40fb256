export function registerSupplierHandlers(): void {}
