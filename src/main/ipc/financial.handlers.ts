export function registerFinancialHandlers(): void {}
