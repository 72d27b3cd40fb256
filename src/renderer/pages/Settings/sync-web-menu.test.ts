import { toast } from 'sonner';
import { afterEach, expect, test, vi } from 'vitest';

import { syncWebMenu } from './sync-web-menu';

afterEach(() => {
  vi.unstubAllGlobals();
});

const refused = async () => ({ success: false, error: 'Servidor fora do ar' });
const broken = async () => {
  throw new Error('A conexão com o ZarnFood caiu');
};

test.each([
  ['an upload that arrived', async () => ({ success: true }), 'Configurações salvas e sincronizadas!', []],
  // A save without changes has the back end try again later.
  ['a refused one', refused, 'Configurações salvas, mas ainda não sincronizadas', [['restaurant:update', {}]]],
  ['a broken one', broken, 'Configurações salvas, mas ainda não sincronizadas', [['restaurant:update', {}]]],
])('%s is reported as it went', async (_case, upload, title, scheduled) => {
  const others: unknown[][] = [];
  const invoke = async (...request: unknown[]) => (request[0] === 'menu:syncOnline' ? upload() : others.push(request));
  vi.stubGlobal('window', { desktop: { invoke } });

  await syncWebMenu('Configurações salvas');

  expect(toast.getHistory().at(-1)).toMatchObject({ title });
  expect(others).toEqual(scheduled);
});
