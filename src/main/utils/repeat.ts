import { loggerService } from '../services/logger.service';

/**
 * Runs a pass every so often, never two at once; a failed pass is logged and the next one comes. Returns what stops it.
 */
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
