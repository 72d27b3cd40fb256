export function registerTablesHandlers(): void {}
