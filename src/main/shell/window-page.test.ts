/*
 * Runs `prepareWindowPage` in a browser page, with recorders in place of the functions it calls.
 * The tests compare the addresses handed to the usual browser with the new targets that the
 * program's own browser creates.
 */
import { openPage } from '@tests/support/hub';
import { expect, test } from 'vitest';

import { prepareWindowPage } from './window-page';

/** Opens a page with a link. Returns the addresses that it opens in the usual browser and in the program's windows. */
async function openPageWithLink() {
  const inUsualBrowser: string[] = [];
  const inProgram: string[] = [];
  const page = await openPage('about:blank');
  await page.exposeFunction('zarnfoodOpenOutside', (url: string) => inUsualBrowser.push(url));
  await page.exposeFunction('zarnfoodKeepBounds', () => {});
  // Takes effect only in documents created later, so it must come before `goto`.
  await page.evaluateOnNewDocument(prepareWindowPage);
  await page.goto('data:text/html,<a target=_blank href="https://portal.ifood.com.br/apps"><b>Portal</b></a>');
  page.browserContext().on('targetcreated', (target) => inProgram.push(target.url()));
  return { page, inUsualBrowser, inProgram };
}

test("iFood's pages open in the user's usual browser", async () => {
  const { page, inUsualBrowser, inProgram } = await openPageWithLink();
  // The click lands on the bold text, so the handler must find the link around it.
  await page.click('b');
  expect(await page.evaluate(`window.open('https://ifood.com.br/')`)).toBeNull();
  await expect.poll(() => inUsualBrowser).toEqual(['https://portal.ifood.com.br/apps', 'https://ifood.com.br/']);
  expect(inProgram).toEqual([]);
});

test('only iFood’s real pages open in the user’s browser, not pages with a similar address', async () => {
  const { page, inUsualBrowser, inProgram } = await openPageWithLink();
  // As text this address ends in ifood.com.br, but it has no hostname, so it stays in the program.
  await page.evaluate(`void window.open('about:blank#notifood.com.br')`);
  await expect.poll(() => inProgram).toHaveLength(1);
  expect(inUsualBrowser).toEqual([]);
});
