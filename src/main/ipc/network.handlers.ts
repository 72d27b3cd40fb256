export function registerNetworkHandlers(): void {}
