import { openPage } from '@tests/support/hub';
import { expect, test, vi } from 'vitest';

import { prepareWindowPage } from './window-page';

vi.setConfig({ testTimeout: 60_000 });

test("links to iFood's partner portal open in the user's usual browser, other links in a window of the program", async () => {
  const outside: string[] = [];
  const page = await openPage('about:blank');
  await page.exposeFunction('zarnfoodOpenOutside', (url: string) => outside.push(url));
  await page.exposeFunction('zarnfoodKeepBounds', () => {});
  await page.evaluateOnNewDocument(prepareWindowPage);
  await page.goto('data:text/html,<a target=_blank href="https://portal.ifood.com.br/apps"><b>Portal</b></a>');

  const opened: string[] = [];
  page.browserContext().on('targetcreated', (target) => opened.push(target.url()));
  await page.click('b');
  expect(await page.evaluate(`window.open('https://ifood.com.br/')`)).toBeNull();
  await page.evaluate(`void window.open('about:blank#notifood.com.br')`);
  await expect.poll(() => opened).toHaveLength(1);
  expect(outside).toEqual(['https://portal.ifood.com.br/apps', 'https://ifood.com.br/']);
});
