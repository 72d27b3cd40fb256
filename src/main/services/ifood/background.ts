/*
 * Repeats a failed task with growing pauses, and logs the last error instead of passing it to the
 * caller.
 */
import { setTimeout as wait } from 'node:timers/promises';

import { loggerService } from '../logger.service';

/** Runs at once, and again after a failure; nobody waits for it. */
export function enqueueBgTask(task: () => Promise<unknown>, name: string, retries = 3): void {
  void (async () => {
    for (let attempt = 1; ; attempt++) {
      try {
        await task();
        return;
      } catch (error) {
        if (attempt >= retries) {
          loggerService.error('IFood', `Falha permanente no background task: ${name}`, error);
          return;
        }
        // `retries` counts the first run too: the default 3 gives pauses of 1 and 2 seconds. The
        // cap applies from the sixth failure (2 ** 5 = 32).
        const seconds = Math.min(2 ** (attempt - 1), 30);
        loggerService.warn('IFood', `Tentativa ${attempt} falhou para ${name}, tentando novamente em ${seconds}s...`);
        await wait(seconds * 1000);
      }
    }
  })();
}
