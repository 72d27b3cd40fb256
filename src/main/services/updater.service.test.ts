import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';

import { appVersion, userDataFolder } from '@main/config/paths';
import { writeSetting } from '@main/db/settings';
import { freshDatabase } from '@tests/support/database';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';

import { INSTALLER_FILE, UpdaterService } from './updater.service';

// The installer is saved in the system's temporary folder, which all tests share: this test gets its own.
vi.mock('@main/config/paths', async (original) => {
  const paths = await original<typeof import('@main/config/paths')>();
  return { ...paths, tempFolder: paths.userDataFolder, appVersion: '1.2.5' };
});

const opened: string[] = [];
const quit = vi.fn<() => void>();

type Answer = (request?: RequestInit) => Response | Promise<Response>;

function updaterWith(answer: Answer, { isTrusted = true, longestSilenceMs = 60_000 } = {}): UpdaterService {
  return new UpdaterService({
    fetch: async (_url, request) => answer(request),
    isTrusted: async () => isTrusted,
    open: async (file) => void opened.push(file),
    quit,
    longestSilenceMs,
  });
}

const installer = (announced?: number) => () =>
  new Response('installer', { headers: announced ? { 'Content-Length': String(announced) } : {} });

/** Sends the first byte of a response and then nothing more. */
const server = createServer((_request, response) => void response.write('x'));
let silentServer: string;
beforeAll(async () => {
  await freshDatabase();
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  silentServer = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(() => server.close().closeAllConnections());

beforeEach(() => {
  opened.length = 0;
  rmSync(INSTALLER_FILE, { force: true });
});

test.each([
  ['1.2.10', true],
  ['1.2.5', false],
  ['1.2.4', false],
  ['', false], // the latest version isn't known yet
])(
  'ZarnFood 1.2.5 offers an update only if the latest version is newer: latest version "%s", update offered: %s',
  (latest, hasUpdate) => {
    writeSetting('latest_version', latest);
    expect(updaterWith(installer()).check()).toEqual({ hasUpdate, latestVersion: latest || appVersion });
  },
);

test('a second download of an update is refused while the first one is running', async () => {
  const updater = updaterWith(installer());
  const first = updater.download(() => {});
  expect(await updater.download(() => {})).toEqual({ success: false, error: 'O download já está em andamento.' });
  expect(await first).toEqual({ success: true, path: INSTALLER_FILE });
  expect(readFileSync(INSTALLER_FILE, 'utf8')).toBe('installer');
});

test('the download of an update reports its progress only if the server sends the file’s size', async () => {
  const progress: number[] = [];
  await updaterWith(installer(9)).download((percent) => progress.push(percent));
  expect(progress).toEqual([100]);

  const silently = vi.fn<(percent: number) => void>();
  expect(await updaterWith(installer()).download(silently)).toMatchObject({ success: true });
  expect(silently).not.toHaveBeenCalled();
});

test.each<[string, Answer, number?]>([
  ['an error page', () => new Response('not found', { status: 404 })],
  ['fewer bytes than announced', installer(100)],
  ['an empty file', () => new Response('')],
  ['a connection that falls silent', (request) => fetch(silentServer, request), 100],
])(
  'after the download of an update has failed, no file is left and staff can start the download again: %s',
  async (_what, answer, longestSilenceMs) => {
    const updater = updaterWith(answer, { longestSilenceMs });
    const failure = { success: false, error: 'Falha no download da atualização.' };
    expect(await updater.download(() => {})).toEqual(failure);
    expect(await updater.download(() => {})).toEqual(failure); // the failed download no longer counts as running
    expect([INSTALLER_FILE, `${INSTALLER_FILE}.part`].filter((file) => existsSync(file))).toEqual([]);
  },
);

test('ZarnFood starts an update’s installer only if its signature is valid, and then closes itself', async () => {
  const updater = updaterWith(installer());
  expect(await updater.install(INSTALLER_FILE)).toMatchObject({
    error: 'Arquivo do instalador não encontrado no temp.',
  });
  await updater.download(() => {});
  const other = join(userDataFolder, 'other.exe');
  writeFileSync(other, 'other');
  expect(await updater.install(other)).toMatchObject({ success: false });
  expect(await updaterWith(installer(), { isTrusted: false }).install(INSTALLER_FILE)).toMatchObject({
    success: false,
  });
  expect(opened).toEqual([]);
  expect(quit).not.toHaveBeenCalled();

  expect(await updater.install(INSTALLER_FILE)).toEqual({ success: true });
  expect(opened).toEqual([INSTALLER_FILE]);
  await vi.waitFor(() => expect(quit).toHaveBeenCalledOnce());
});
