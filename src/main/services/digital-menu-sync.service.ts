import { readSetting, writeSetting } from '@main/db/settings';
import { repeat } from '@main/utils/repeat';
import { TaskQueue } from '@main/utils/task-queue';
import type { Channels } from '@shared/channels';

import { cloudAccountService } from './cloud-account.service';
import { connectOutlet } from './outlets';
import { changesFor, settle } from './sync/queued-changes';
import { enqueueMenuFor } from './sync/sync-queue';
import { requireAccount } from './web-menu/api';
import { uploadCatalogue } from './web-menu/catalogue';
import { updateOrderStatusOnline } from './web-menu/order-status';
import { readPictures } from './web-menu/pictures';
import { pollDigitalMenu } from './web-menu/polling';

const POLL_INTERVAL = 30_000;

/** The one link between the restaurant and its web menu: the menu goes there, orders and guests' calls come from there. */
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

  /** A paused web menu brings no orders. What changes here is still shown there. */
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

  /** Has the whole catalogue uploaded soon: once, however many ask. Neither an outage nor a power cut forgets it. */
  triggerCatalogSync(): void {
    enqueueMenuFor('digital_menu');
  }

  /** For whoever waits to hear that the web menu shows the present catalogue. If it fails, it is tried again by itself. */
  async syncCatalogImmediately(): Promise<void> {
    this.triggerCatalogSync();
    await this.syncCatalog();
  }

  /** Uploads the catalogue if anything has changed since the last upload. */
  syncCatalog(): Promise<void> {
    return this.uploads.run(async () => {
      requireAccount();
      if (changesFor('digital_menu').length === 0) return;
      // Pictures take long. What is sent after them is the menu as it is by then.
      const pictures = await readPictures();
      const changes = changesFor('digital_menu');
      await uploadCatalogue(pictures);
      settle(changes);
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
