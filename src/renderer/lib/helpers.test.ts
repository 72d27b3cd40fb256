import { afterEach, expect, test, vi } from 'vitest';

import { useConfirmStore } from '../stores/confirm-store';
import { makeSupportModeKey } from '../stores/support-mode-store';
import { errorText } from './errors';
import { formatPhone, parseDbDate } from './format';
import { resolveImageUrl } from './image-url';
import { ipcClient } from './ipc';

afterEach(() => vi.unstubAllGlobals());

test.each([
  ['', '', ''],
  ['https://x.com/a.jpg', 'https://x.com/a.jpg', 'https://x.com/a.jpg'],
  ['media://images/logos/l.png', '/media/images/logos/l.png', '/api/images/products/l.png'],
  ['images\\products\\a b.jpg', '/media/images/products/a%20b.jpg', '/api/images/products/a%20b.jpg'],
  ['images/products/', '/media/images/products/', '/api/images/products/'],
])('picture "%s"', (reference, inWindow, inBrowser) => {
  vi.stubGlobal('window', { desktop: {} });
  expect(resolveImageUrl(reference)).toBe(inWindow);
  vi.stubGlobal('window', {});
  expect(resolveImageUrl(reference)).toBe(inBrowser);
});

test('an error is shown without what the shell puts before it', () => {
  expect(errorText(new Error("Error invoking remote method 'auth:login': Error: Senha incorreta"))).toBe(
    'Senha incorreta',
  );
  expect(errorText(Object.assign(new Error('Order not found'), { code: 'order_not_found' }))).toBe(
    'O pedido não existe mais.',
  );
  for (const nothingForPeople of [undefined, new TypeError('x is undefined')]) {
    expect(errorText(nothingForPeople, 'Tente de novo')).toBe('Tente de novo');
  }
});

test('a browser hears why a request was refused, also from a proxy that answers with a page', async () => {
  vi.stubGlobal('window', {});
  vi.stubGlobal('localStorage', { getItem: () => 'abc' });
  const answers = [
    new Response('{"error":"Sessão expirada"}', { status: 401 }),
    new Response('<html>', { status: 502 }),
  ];
  const sent: RequestInit[] = [];
  vi.stubGlobal('fetch', async (_url: string, request: RequestInit) => {
    sent.push(request);
    return answers.shift();
  });
  await expect(ipcClient.invoke('auth:checkOnboard')).rejects.toThrow('Sessão expirada');
  await expect(ipcClient.invoke('auth:checkOnboard')).rejects.toThrow('IPC Web Fallback falhou');
  expect(sent[0]).toMatchObject({
    headers: { Authorization: 'Bearer abc' },
    body: '{"channel":"auth:checkOnboard","args":[]}',
  });
});

test('a question that a newer one replaces is answered no', async () => {
  const { confirm, handleConfirm } = useConfirmStore.getState();
  const first = confirm({ title: 'Excluir produto?' });
  const second = confirm({ title: 'Excluir categoria?' });
  handleConfirm();
  expect(await Promise.all([first, second])).toEqual([false, true]);
  expect(useConfirmStore.getState().isOpen).toBe(false);
});

test('stored times are UTC, and what is no time is null', () => {
  expect(parseDbDate('2024-03-01 12:00:00')?.toISOString()).toBe('2024-03-01T12:00:00.000Z');
  expect(parseDbDate('2024-03-01T12:00:00.000Z')?.toISOString()).toBe('2024-03-01T12:00:00.000Z');
  expect(parseDbDate('amanhã')).toBeNull();
  expect(parseDbDate('')).toBeNull();
});

test('phones and the support code', () => {
  expect(formatPhone('5511987654321')).toBe('(11) 98765-4321');
  expect(formatPhone('1133334444')).toBe('(11) 3333-4444');
  expect(formatPhone('190')).toBe('190');
  expect(formatPhone('0800 705 4050')).toBe('0800 705 4050');
  expect(makeSupportModeKey(new Date(2026, 0, 2, 3))).toBe('201030');
});
