import { loggerService } from '../services/logger.service';

/** Calls `pass` at an interval, but never twice at the same time. Returns a function that stops the timer. */
export function repeat(what: string, everyMs: number, pass: () => unknown): () => void {
  let running = false;
  const timer = setInterval(() => {
    if (running) return;
    running = true;
    void (async () => {
      try {
        await pass();
      } catch (error) {
        loggerService.error('Timer', `Falha em ${what}`, error);
      } finally {
        running = false;
      }
    })();
  }, everyMs);
  return () => clearInterval(timer);
}
