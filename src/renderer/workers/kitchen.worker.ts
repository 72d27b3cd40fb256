/** The message that the worker posts once a second. */
export interface Tick {
  type: 'tick';
  /** The current time in ISO 8601. */
  timestamp: string;
}

let timer: ReturnType<typeof setInterval> | undefined;

self.addEventListener('message', ({ data }: MessageEvent<unknown>) => {
  if (data !== 'start' && data !== 'stop') return;
  clearInterval(timer);
  if (data === 'start') timer = setInterval(tick, 1000);
});

function tick() {
  self.postMessage({ type: 'tick', timestamp: new Date().toISOString() } satisfies Tick);
}
