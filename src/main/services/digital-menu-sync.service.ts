import { loggerService } from './logger.service';

const DEBOUNCE_DELAY = 3000;
/** An upload carries every picture: a server in trouble isn't sent them all every few seconds. */
const RETRY_DELAY = 5 * 60_000;

/** Keeps the web menu as the restaurant's own. */
export class DigitalMenuSyncService {
  private syncTimeout: NodeJS.Timeout | undefined;

  start(): Promise<void> {
    return Promise.resolve();
  }

  /** Uploads the catalogue once no further edit has come for a while. */
  triggerCatalogSync(): void {
    this.scheduleSync(DEBOUNCE_DELAY);
  }

  /** Its failure reaches the caller; the upload is tried again by itself. */
  async syncCatalogImmediately(): Promise<void> {
    this.cancelScheduledSync();
    try {
      await this.syncCatalog();
    } catch (error) {
      // An edit made meanwhile has an upload of its own on its way.
      if (!this.syncTimeout) this.scheduleSync(RETRY_DELAY);
      throw error;
    }
  }

  /** The web menu isn't connected yet: the catalogue stays here. */
  syncCatalog(): Promise<void> {
    return Promise.resolve();
  }

  private scheduleSync(delay: number): void {
    this.cancelScheduledSync();
    this.syncTimeout = setTimeout(() => {
      this.syncCatalogImmediately().catch((error: unknown) =>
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
