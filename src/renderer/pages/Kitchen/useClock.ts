import { createKitchenWorker } from '@renderer/workers/kitchen';
import type { Tick } from '@renderer/workers/kitchen.worker';
import { useEffect, useState } from 'react';

/** Returns the time, updated every second, and calls `everyTenSeconds` at 0, 10, 20, 30, 40 and 50 seconds. */
export function useClock(everyTenSeconds: () => unknown): Date {
  const [now, setNow] = useState(() => new Date());

  useEffect(() => {
    let lastPeriod = tenSecondsOf(new Date());
    const worker = createKitchenWorker();
    worker.addEventListener('message', ({ data }: MessageEvent<Tick>) => {
      const time = new Date(data.timestamp);
      setNow(time);
      const period = tenSecondsOf(time);
      if (period === lastPeriod) return;
      lastPeriod = period;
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

export const tenSecondsOf = (time: Date): number => Math.floor(time.getTime() / 10_000) * 10_000;
