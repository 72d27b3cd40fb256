export function registerCashHandlers(): void {}
