import { toast } from 'sonner';
import { afterEach, expect, test, vi } from 'vitest';

import { syncWebMenu } from './sync-web-menu';

afterEach(() => {
  vi.unstubAllGlobals();
});

const refused = async () => ({ success: false, error: 'Servidor fora do ar' });
const nowhere = async () => ({ success: false, error: 'Não conectado', code: 'web_menu_not_connected' });
const broken = async () => {
  throw new Error('A conexão com o ZarnFood caiu');
};

test.each([
  ['a successful upload', 'Configurações salvas e sincronizadas!', async () => ({ success: true })],
  ['a refused upload', 'Configurações salvas, mas ainda não estão no cardápio digital', refused],
  ['saving without a web menu', 'Configurações salvas!', nowhere],
  ['a lost connection', 'Configurações salvas, mas ainda não estão no cardápio digital', broken],
])('after %s, the toast says "%s"', async (_case, title, upload) => {
  vi.stubGlobal('window', { desktop: { invoke: upload } });
  await syncWebMenu('Configurações salvas');
  expect(toast.getHistory().at(-1)).toMatchObject({ title });
});
