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
  ['succeeds', 'Configurações salvas e sincronizadas!', async () => ({ success: true })],
  ['is refused', 'Configurações salvas, mas ainda não estão no cardápio digital', refused],
  ['isn’t possible because no web menu is connected', 'Configurações salvas!', nowhere],
  ['fails because the connection is lost', 'Configurações salvas, mas ainda não estão no cardápio digital', broken],
])(
  'after saving settings, staff see whether the web menu was also updated: the update %s, message "%s"',
  async (_case, title, upload) => {
    vi.stubGlobal('window', { desktop: { invoke: upload } });
    await syncWebMenu('Configurações salvas');
    expect(toast.getHistory().at(-1)).toMatchObject({ title });
  },
);
