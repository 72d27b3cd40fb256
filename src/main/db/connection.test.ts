/*
 * Imports the connection module over a damaged file and checks that the failed import leaves no
 * handle on it.
 */
import { existsSync, readdirSync, readlinkSync, writeFileSync } from 'node:fs';

import { expect, test } from 'vitest';

import { databaseFile } from './database-file';

test('ZarnFood closes a damaged database file, because on Windows, an open file can’t be replaced by a backup', async () => {
  writeFileSync(databaseFile, 'SQLite format 3\0, and then the power went');
  await expect(import('./connection')).rejects.toThrow('not a database');
  const links = readdirSync('/proc/self/fd').map((fd) => `/proc/self/fd/${fd}`);
  // existsSync drops the link of the already closed descriptor that listed the folder, on which
  // readlinkSync would throw.
  expect(links.filter(existsSync).map((link) => readlinkSync(link))).not.toContain(databaseFile);
});
