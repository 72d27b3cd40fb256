import { showNotification } from '@main/shell/pages';

import { loggerService } from '../logger.service';

export interface DesktopNotice {
  title: string;
  body: string;
  silent: boolean;
}

/** After a notice is shown, further ones with the same title wait up to this long, and are then shown as one. */
const COLLECTING_MS = 3000;

const collected = new Map<string, DesktopNotice[]>();

export function showDesktopNotice(notice: DesktopNotice): void {
  const { title } = notice;
  const waiting = collected.get(title);
  if (waiting) {
    waiting.push(notice);
    return;
  }
  show(notice);
  collected.set(title, []);
  setTimeout(() => {
    const notices = collected.get(title) ?? [];
    collected.delete(title);
    const last = notices.at(-1);
    if (last) show(notices.length === 1 ? last : { ...last, title: `${title} (${notices.length})` });
  }, COLLECTING_MS).unref();
}

/**
 * Shows a desktop notification. If that fails, the error is only logged, so that the program's own screens still get
 * the notice.
 */
function show(notice: DesktopNotice): void {
  try {
    showNotification(notice);
  } catch (error) {
    loggerService.error('Notifications', 'Erro ao mostrar aviso do sistema', error);
  }
}
