import { readSetting, writeSetting } from '@main/db/settings';
import { Refusal } from '@main/utils/errors';

import { loggerService } from './logger.service';

const DEBOUNCE_DELAY = 3000;
/** An upload carries every picture: a server in trouble isn't sent them all every few seconds. */
const RETRY_DELAY = 5 * 60_000;

/** Keeps the web menu as the restaurant's own. */
export class DigitalMenuSyncService {
  private syncTimeout: NodeJS.Timeout | undefined;
  private connected = false;

  start(): Promise<void> {
    return Promise.resolve();
  }

  /** Whether a web menu has taken the catalogue since the program started. */
  isConnected(): boolean {
    return this.connected;
  }

  getStatus(): { active: boolean; connected: boolean } {
    return { active: !readSetting('digital_menu_paused'), connected: this.connected };
  }

  setActive(active: boolean): void {
    writeSetting('digital_menu_paused', !active);
    if (active) this.triggerCatalogSync();
  }

  /** Uploads the catalogue once no further edit has come for a while. */
  triggerCatalogSync(): void {
    this.scheduleSync(DEBOUNCE_DELAY);
  }

  /** For whoever waits to hear that the web menu shows the present catalogue. */
  async syncCatalogImmediately(): Promise<void> {
    if (!(await this.upload())) {
      throw new Refusal('O cardápio digital ainda não está conectado', { code: 'web_menu_not_connected' });
    }
  }

  /** Answers whether there is a web menu to send the catalogue to. None is connected yet. */
  syncCatalog(): Promise<boolean> {
    return Promise.resolve(false);
  }

  /** A failure reaches the caller; the upload is tried again by itself. */
  private async upload(): Promise<boolean> {
    this.cancelScheduledSync();
    try {
      this.connected = await this.syncCatalog();
      return this.connected;
    } catch (error) {
      // An edit made meanwhile has an upload of its own on its way.
      if (!this.syncTimeout) this.scheduleSync(RETRY_DELAY);
      throw error;
    }
  }

  private scheduleSync(delay: number): void {
    this.cancelScheduledSync();
    this.syncTimeout = setTimeout(() => {
      this.upload().catch((error: unknown) =>
        loggerService.error('DigitalMenuSync', 'Erro na sincronização agendada do catálogo:', error),
      );
    }, delay).unref();
  }

  private cancelScheduledSync(): void {
    clearTimeout(this.syncTimeout);
    this.syncTimeout = undefined;
  }
}

export const digitalMenuSyncService = new DigitalMenuSyncService();
