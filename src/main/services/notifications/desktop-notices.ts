import { showNotification } from '@main/shell/pages';

import { loggerService } from '../logger.service';

export interface DesktopNotice {
  title: string;
  body: string;
  silent: boolean;
}

/** How long what follows a notice is gathered. */
const GATHERED_MS = 3000;

/** By title: what has come since the last notice was shown. */
const gathering = new Map<string, DesktopNotice[]>();

/**
 * A notice of the operating system. The first one shows at once; what follows on its heels becomes one with its count,
 * or forty orders at seven o'clock would lie over each other for a minute.
 */
export function showDesktopNotice(notice: DesktopNotice): void {
  const { title } = notice;
  const waiting = gathering.get(title);
  if (waiting) {
    waiting.push(notice);
    return;
  }
  show(notice);
  gathering.set(title, []);
  setTimeout(() => {
    const gathered = gathering.get(title) ?? [];
    gathering.delete(title);
    const last = gathered.at(-1);
    if (last) show(gathered.length === 1 ? last : { ...last, title: `${title} (${gathered.length})` });
  }, GATHERED_MS).unref();
}

/** A desktop that can't show it is no reason to keep the screens in the dark. */
function show(notice: DesktopNotice): void {
  try {
    showNotification(notice);
  } catch (error) {
    loggerService.error('Notifications', 'Erro ao mostrar aviso do sistema', error);
  }
}
