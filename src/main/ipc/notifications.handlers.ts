export function registerNotificationsHandlers(): void {}
