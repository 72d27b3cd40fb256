import type { Channels } from '@shared/channels';
import type { Page } from 'puppeteer-core';

/** Asks the back end as a page's screens do. */
export const asker =
  (page: Page) =>
  <C extends keyof Channels>(channel: C, ...args: Parameters<Channels[C]>) =>
    page.evaluate(
      (name, given) => (window.desktop!.invoke as (...request: unknown[]) => Promise<unknown>)(name, ...given),
      channel,
      args,
    ) as Promise<Awaited<ReturnType<Channels[C]>>>;

/** Makes Ana the restaurant's owner, with the PIN 1234, and signs her in: the page is hers once it loads again. */
export async function signInAsOwner(page: Page): Promise<void> {
  const ask = asker(page);
  const account = { email: 'ana@exemplo.com', password: 'segredo' };
  await ask('auth:registerAdmin', { ...account, name: 'Ana', pin: '1234', isRegister: false });
  const { token, user } = await ask('auth:login', account);
  await ask('store:set', 'token', token);
  await ask('store:set', 'user', user);
}
