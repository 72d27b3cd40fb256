export function registerComandaHandlers(): void {}
