import { createKitchenWorker } from '@renderer/workers/kitchen';
import type { Tick } from '@renderer/workers/kitchen.worker';
import { useEffect, useState } from 'react';

/** The time, second by second. Calls `everyTenSeconds` as each new ten of them begins. */
export function useClock(everyTenSeconds: () => unknown): Date {
  const [now, setNow] = useState(() => new Date());

  useEffect(() => {
    let last = tenSecondsOf(new Date());
    const worker = createKitchenWorker();
    worker.addEventListener('message', ({ data }: MessageEvent<Tick>) => {
      const time = new Date(data.timestamp);
      setNow(time);
      // Ticks drift, and may leave out the second that ends in 0.
      if (tenSecondsOf(time) === last) return;
      last = tenSecondsOf(time);
      everyTenSeconds();
    });
    worker.postMessage('start');
    return () => {
      worker.postMessage('stop');
      worker.terminate();
    };
  }, [everyTenSeconds]);

  return now;
}

/** The start of the running ten seconds, in milliseconds. */
export const tenSecondsOf = (time: Date): number => Math.floor(time.getTime() / 10_000) * 10_000;
