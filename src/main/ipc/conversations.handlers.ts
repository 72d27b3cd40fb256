export function registerConversationsHandlers(): void {}
