/*
 * Lets screens write to the log, and lets the log be listed, cleaned and opened as a folder.
 * Entries from screens pass through `fromScreen`, which marks them as coming from the renderer.
 * Writing is open to all staff, but listing and cleaning are not.
 */
import { IpcChannel } from '@shared/types/ipc.types';

import { loggerService } from '../services/logger.service';
import { openPath } from '../shell/system';
import { attempt, done } from './attempt';
import { handle } from './register';

export function registerLoggerHandlers(): void {
  handle(IpcChannel.LOGGER_LIST, () => loggerService.listLogs());

  handle(IpcChannel.LOGGER_CLEAN, (_event, days) =>
    attempt('Logger', 'Erro ao limpar logs antigos', () => loggerService.cleanOldLogs(days)),
  );

  // `void` drops the promise, so the request is answered without waiting for the folder to open,
  // and it succeeds even if opening fails.
  handle(IpcChannel.LOGGER_EXPORT, () => done(() => void openLogFolder()), 'window');

  handle(
    IpcChannel.LOGGER_INFO,
    (_event, entry) => done(() => loggerService.info(...fromScreen(entry), entry?.data)),
    'staff',
  );

  handle(
    IpcChannel.LOGGER_WARN,
    (_event, entry) => done(() => loggerService.warn(...fromScreen(entry), entry?.data)),
    'staff',
  );

  handle(
    IpcChannel.LOGGER_ERROR,
    (_event, entry) => done(() => loggerService.error(...fromScreen(entry), entry?.error)),
    'staff',
  );
}

/** Returns the module and the text to log. A crashed screen may send an entry without them, so there are defaults. */
function fromScreen(entry?: { module?: string; message?: string }): [module: string, message: string] {
  // `{ module: 'POS', message: 'x' }` gives `['POS', '[RENDERER] x']`; no entry gives
  // `['Renderer', '[RENDERER] ']`.
  return [String(entry?.module ?? 'Renderer'), `[RENDERER] ${entry?.message ?? ''}`];
}

/**
 * Errors must be caught here, because the export handler doesn't wait for this promise and nothing
 * else would handle its rejection.
 */
async function openLogFolder(): Promise<void> {
  try {
    await openPath(loggerService.getLogPath());
  } catch (error) {
    loggerService.warn('Logger', 'A pasta de logs não pôde ser aberta', error);
  }
}
