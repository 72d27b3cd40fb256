/** The web menu isn't connected yet: the catalogue stays here. */
class DigitalMenuSyncService {
  start(): Promise<void> {
    return Promise.resolve();
  }

  /** Uploads the catalogue once no further edit has come for a while. */
  triggerCatalogSync(): void {}

  syncCatalogImmediately(): Promise<void> {
    return Promise.resolve();
  }
}

export const digitalMenuSyncService = new DigitalMenuSyncService();
