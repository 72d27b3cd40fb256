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
  ['an upload that arrived', async () => ({ success: true }), 'Configurações salvas e sincronizadas!'],
  ['a refused one', refused, 'Configurações salvas, mas ainda não estão no cardápio digital'],
  ['one that has nowhere to go', nowhere, 'Configurações salvas!'],
  ['a broken one', broken, 'Configurações salvas, mas ainda não estão no cardápio digital'],
])('%s is reported as it went', async (_case, upload, title) => {
  vi.stubGlobal('window', { desktop: { invoke: upload } });
  await syncWebMenu('Configurações salvas');
  expect(toast.getHistory().at(-1)).toMatchObject({ title });
});
