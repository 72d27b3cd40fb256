import type { SessionUser } from '@shared/channels/auth';
import { beforeEach, expect, test, vi } from 'vitest';

const ana: SessionUser = { id: 1, name: 'Ana', email: 'ana@exemplo.com', role: 'admin' };

/** Simulates a restart of the program: the user in memory is lost, but a stored session is still there. */
async function start() {
  vi.resetModules();
  return (await import('./auth-store')).useAuthStore;
}

beforeEach(() => {
  vi.unstubAllGlobals();
});

const hosts = {
  desktop: () => {
    const kept = new Map<string, unknown>();
    const answers: Record<string, (key: string, value?: unknown) => unknown> = {
      'store:get': (key) => kept.get(key),
      'store:set': (key, value) => kept.set(key, value),
      'store:delete': (key) => kept.delete(key),
    };
    const invoke = async (channel: string, key: string, value?: unknown) => answers[channel]!(key, value);
    vi.stubGlobal('window', { desktop: { invoke } });
  },
  browser: () => {
    const kept = new Map<string, string>();
    vi.stubGlobal('window', {});
    vi.stubGlobal('localStorage', {
      getItem: (key: string) => kept.get(key) ?? null,
      setItem: (key: string, value: string) => kept.set(key, value),
      removeItem: (key: string) => kept.delete(key),
    });
  },
};

test.each(['desktop', 'browser'] as const)('a stored session survives a restart (%s)', async (host) => {
  hosts[host]();
  (await start()).getState().setAuth(ana, 'first', true);

  const store = await start();
  await store.getState().initialize();
  expect(store.getState()).toMatchObject({ user: ana, token: 'first', persisted: true });
});

test.each(['desktop', 'browser'] as const)(
  'signing in without the option "Manter conectado" (stay signed in) deletes the session stored by an earlier sign-in: %s',
  async (host) => {
    hosts[host]();
    let store = await start();
    store.getState().setAuth(ana, 'first', true);
    store.getState().setAuth(ana, 'second', false);
    expect(store.getState().token).toBe('second');

    store = await start();
    await store.getState().initialize();
    expect(store.getState()).toMatchObject({ user: null, token: null, initialized: true });
  },
);

test('if the session that is stored in the browser is damaged, the user must sign in again', async () => {
  hosts.browser();
  localStorage.setItem('zarnfood_token', 'kept');
  localStorage.setItem('zarnfood_user', '{broken');
  const store = await start();
  await store.getState().initialize();
  expect(store.getState()).toMatchObject({ user: null, token: null, initialized: true });
});
