/** What `AbortSignal.timeout` does, which iOS 15 hasn't. */
export function abortAfter(ms: number): AbortSignal {
  const controller = new AbortController();
  setTimeout(() => controller.abort(), ms);
  return controller.signal;
}
