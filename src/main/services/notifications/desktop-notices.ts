import { showNotification } from '@main/shell/pages';

import { loggerService } from '../logger.service';

export interface DesktopNotice {
  title: string;
  body: string;
  silent: boolean;
}

/** For this long after a notice, further ones with the same title are collected. */
const GATHERED_MS = 3000;

/** By title: the notices that have been collected since the last one was shown. */
const gathering = new Map<string, DesktopNotice[]>();

/**
 * Shows a notice of the operating system. The first one appears at once. Those of the next three seconds become a
 * single one with their count, because forty orders at once would cover the screen with notices.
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

/** Logs an error instead of throwing it, so that the program's own screens still get the notice. */
function show(notice: DesktopNotice): void {
  try {
    showNotification(notice);
  } catch (error) {
    loggerService.error('Notifications', 'Erro ao mostrar aviso do sistema', error);
  }
}
