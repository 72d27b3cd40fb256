import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { DigitalMenuSyncService } from './digital-menu-sync.service';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('a burst of edits is one upload, and a failed one is tried again by itself', async () => {
  const webMenu = new DigitalMenuSyncService();
  const upload = vi.spyOn(webMenu, 'syncCatalog').mockRejectedValue(new Error('sem rede'));
  for (let edit = 0; edit < 5; edit++) webMenu.triggerCatalogSync();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(upload).toHaveBeenCalledTimes(1);

  await expect(webMenu.syncCatalogImmediately()).rejects.toThrow('sem rede');
  upload.mockResolvedValue(true);
  await vi.advanceTimersByTimeAsync(3_600_000);
  expect(upload).toHaveBeenCalledTimes(3);
});

test('a web menu counts as connected once it has taken the catalogue, and nobody reads so before', async () => {
  const webMenu = new DigitalMenuSyncService();
  await expect(webMenu.syncCatalogImmediately()).rejects.toThrow('não está conectado');
  expect(webMenu.isConnected()).toBe(false);

  vi.spyOn(webMenu, 'syncCatalog').mockResolvedValue(true);
  await webMenu.syncCatalogImmediately();
  expect(webMenu.isConnected()).toBe(true);
});
