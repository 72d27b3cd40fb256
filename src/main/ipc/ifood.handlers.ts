export function registerIFoodHandlers(): void {}
