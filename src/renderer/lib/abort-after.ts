/** Returns a signal that aborts after `ms`. It replaces `AbortSignal.timeout`, which iOS 15 doesn't have. */
export function abortAfter(ms: number): AbortSignal {
  const controller = new AbortController();
  setTimeout(() => controller.abort(), ms);
  return controller.signal;
}
