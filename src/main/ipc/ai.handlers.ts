export function registerAiHandlers(): void {}
