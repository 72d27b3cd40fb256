import { readSetting, writeSetting } from '@main/db/settings';
import { repeat } from '@main/utils/repeat';
import { TaskQueue } from '@main/utils/task-queue';
import type { Channels } from '@shared/channels';

import { cloudAccountService } from './cloud-account.service';
import { connectOutlet } from './outlets';
import { changesFor, removeIfUnchanged } from './sync/queued-changes';
import { enqueueMenuFor } from './sync/sync-queue';
import { requireAccount } from './web-menu/api';
import { uploadCatalogue } from './web-menu/catalogue';
import { updateOrderStatusOnline } from './web-menu/order-status';
import { readPictures } from './web-menu/pictures';
import { pollDigitalMenu } from './web-menu/polling';

const POLL_INTERVAL = 30_000;

/**
 * Connects the restaurant with its web menu: uploads the menu, and fetches customers' orders and the calls of guests at
 * the tables.
 */
export class DigitalMenuSyncService {
  private stopPolling: (() => void) | undefined;
  private isReachable = true;
  private readonly uploads = new TaskQueue();

  start(): void {
    if (!readSetting('digital_menu_paused')) this.startPolling();
  }

  getStatus(): ReturnType<Channels['digitalMenu:getStatus']> {
    const hasAccount = cloudAccountService.getAiToken() !== undefined;
    return { active: !readSetting('digital_menu_paused'), hasAccount, connected: hasAccount && this.isReachable };
  }

  /** Starts or stops asking the web menu for new orders, and for guests who want a waiter or the bill. */
  setPollingActive(active: boolean): void {
    writeSetting('digital_menu_paused', !active);
    this.stop();
    if (!active) return;
    this.startPolling();
    this.triggerCatalogSync();
  }

  stop(): void {
    this.stopPolling?.();
    this.stopPolling = undefined;
  }

  /** Queues an upload of the whole menu. The queue is stored, so a restart doesn't lose the upload. */
  triggerCatalogSync(): void {
    enqueueMenuFor('digital_menu');
  }

  /** Uploads the menu now. If that fails, the promise rejects, and the sync queue uploads the menu later. */
  async syncCatalogImmediately(): Promise<void> {
    this.triggerCatalogSync();
    await this.syncCatalog();
  }

  /** Uploads the menu if anything has changed since the last upload. */
  syncCatalog(): Promise<void> {
    return this.uploads.run(async () => {
      requireAccount();
      if (changesFor('digital_menu').length === 0) return;
      const pictures = await readPictures();
      // Staff may have changed the menu while the pictures were being read, so the list of changes is read again.
      const changes = changesFor('digital_menu');
      await uploadCatalogue(pictures);
      removeIfUnchanged(changes);
      writeSetting('digital_menu_sync_pending', changesFor('digital_menu').length > 0);
      this.isReachable = true;
    });
  }

  async poll(): Promise<void> {
    this.isReachable = await pollDigitalMenu();
  }

  private startPolling(): void {
    this.stopPolling?.();
    this.stopPolling = repeat('pedidos do cardápio digital', POLL_INTERVAL, () => this.poll());
  }
}

export const digitalMenuSyncService = new DigitalMenuSyncService();

connectOutlet('cardapio', { pushStatus: updateOrderStatusOnline });
