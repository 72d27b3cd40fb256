export function registerRestaurantHandlers(): void {}
