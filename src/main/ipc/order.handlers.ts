export function registerOrderHandlers(): void {}
