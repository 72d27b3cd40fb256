import { ipcDispatcher } from '@main/ipc/dispatcher';
import { freshDatabase } from '@tests/support/database';
import { expect, test, vi } from 'vitest';

import { registerSystemHandlers } from './system.handlers';

const opened = vi.hoisted(() => [] as string[]);
vi.mock('../shell/system', async (original) => ({
  ...(await original<typeof import('../shell/system')>()),
  openExternal: async (url: string) => void opened.push(url),
}));

registerSystemHandlers();

test('only http and https addresses open in the browser; files and programs are refused', async () => {
  for (const url of ['', 'C:\\Windows\\system32\\calc.exe', 'file:///etc/passwd', 'mailto:a@b.c', undefined]) {
    expect(await ipcDispatcher.dispatch('common:openExternalUrl', url)).toEqual({
      success: false,
      error: 'URL inválida',
    });
  }
  expect(await ipcDispatcher.dispatch('common:openExternalUrl', 'https://example.com/')).toEqual({ success: true });
  expect(opened).toEqual(['https://example.com/']);
});

test('system information includes the data folder, even without a cloud account', async () => {
  await freshDatabase();
  expect(await ipcDispatcher.dispatch('system:info')).toMatchObject({
    tenantId: 'Não ativado',
    userDataPath: process.env.ZARNFOOD_DATA,
    dbPath: `${process.env.ZARNFOOD_DATA}/restaurante.db`,
  });
});
