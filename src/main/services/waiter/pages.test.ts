/*
 * Checks which file, status and content type `pages` gives for a path, and where it redirects app
 * addresses that lack the final slash. Small fake builds are written to disk once, before the
 * tests, which only read them. The file cases need `isPackaged` to be true, because `pages`
 * otherwise forwards such requests to the development server.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { userDataFolder } from '@main/config/paths';
import { expect, test } from 'vitest';

import { pages } from './pages';

const builds = join(userDataFolder, 'builds');
for (const [build, page] of [
  ['renderer', 'index.html'],
  ['zarncomanda', 'comanda.html'],
]) {
  mkdirSync(join(builds, build!, 'assets'), { recursive: true });
  writeFileSync(join(builds, build!, page!), `page of ${build}`);
  writeFileSync(join(builds, build!, 'assets/main-Ab12_cd3.js'), `script of ${build}`);
}
// Lies beside the two build folders, so a path that climbs one folder out of a build would reach
// it.
writeFileSync(join(builds, 'secret.txt'), 'secret');

// A path without a dot gets the app's page, even `/comanda/assets`, which is a real folder.
// `gone.js` has a dot, so it is looked up as a file and gives 404.
test.each([
  ['/comanda/', 200, 'page of zarncomanda', 'text/html'],
  ['/comanda/dashboard', 200, 'page of zarncomanda', 'text/html'],
  ['/comanda/assets/main-Ab12_cd3.js', 200, 'script of zarncomanda', 'text/javascript'],
  ['/comanda/assets/gone.js', 404, '404 Not Found', 'text/plain'],
  ['/pdvremoto/', 200, 'page of renderer', 'text/html'],
  ['/pdvremoto/assets/main-Ab12_cd3.js', 200, 'script of renderer', 'text/javascript'],
  ['/pdvremoto/assets/gone.js', 404, '404 Not Found', 'text/plain'],
  ['/assets/main-Ab12_cd3.js', 200, 'script of zarncomanda', 'text/javascript'],
  ['/comanda/..%2Fsecret.txt', 404, '404 Not Found', 'text/plain'],
  ['/comanda//../secret.txt', 404, '404 Not Found', 'text/plain'],
  ['/comanda/assets', 200, 'page of zarncomanda', 'text/html'],
])(
  'the server sends only files that belong to the requested web app: %s gets the status %i and "%s"',
  async (path, status, text, type) => {
    const response = await pages(builds).request(path);
    expect([response.status, await response.text()]).toEqual([status, text]);
    expect(response.headers.get('Content-Type')).toContain(type);
  },
);

test.each([
  ['/', '/comanda/'],
  ['/comanda', '/comanda/'],
  ['/pdvremoto', '/pdvremoto/'],
])('opening the web address %s redirects the browser to the web app at %s', async (path, app) => {
  // `request` doesn't follow the redirect, so `Location` can be read here.
  const response = await pages(builds).request(path);
  expect(response.headers.get('Location')).toBe(app);
});
