export function registerCustomerHandlers(): void {}
