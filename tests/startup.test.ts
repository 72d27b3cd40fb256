import { existsSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { userDataFolder } from '@main/config/paths';
import Database from 'better-sqlite3';
import { expect, test, vi } from 'vitest';

import { startCentralServer } from './peers/central-server';
import { startHub } from './support/hub';

vi.setConfig({ testTimeout: 60_000 });

const newFolder = () => mkdtempSync(join(userDataFolder, 'hub-'));
const reachServices = { timeout: 20_000 };

test('one data folder has one hub, however the last one ended', async () => {
  const dataFolder = newFolder();
  const first = await startHub({ dataFolder });
  await expect(startHub({ dataFolder })).rejects.toThrow('já está aberto');
  await first.kill();
  const next = await startHub({ dataFolder });
  expect(new URL(next.url).port).toBe(new URL(first.url).port); // the pages' local storage belongs to it
  expect(next.url).not.toBe(first.url);
  await next.stop();
  expect(next.process.exitCode).toBe(0);
  expect(existsSync(join(dataFolder, 'restaurante.db-wal'))).toBe(false);
});

test('a migration that fails keeps neither the window nor the services from starting', async () => {
  const dataFolder = newFolder();
  new Database(join(dataFolder, 'restaurante.db')).exec('CREATE VIEW restaurants AS SELECT 1').close();
  const hub = await startHub({ dataFolder });
  await vi.waitFor(() => expect(hub.output()).toContain('Todos os serviços secundários iniciados'), reachServices);
  expect(hub.output()).toContain('[Main] FALHA CRÍTICA na inicialização do banco:');
  expect(hub.output()).not.toContain('Seed completed');
  expect((await fetch(hub.url)).status).toBe(200);
  await hub.stop();
});

test('a damaged database is named and left as it is, not replaced by an empty one', async () => {
  const dataFolder = newFolder();
  const database = join(dataFolder, 'restaurante.db');
  writeFileSync(database, 'SQLite format 3\0, and then the power went');
  await expect(startHub({ dataFolder })).rejects.toThrow(`O banco de dados em ${dataFolder} está danificado`);
  expect(readFileSync(database, 'utf8')).toContain('the power went');
});

test('an exception that nobody caught is reported, and the hub works on', async () => {
  const central = await startCentralServer();
  const fault = "process.on('SIGUSR2', () => setTimeout(() => { throw new RangeError('perdida') }))";
  const hub = await startHub({
    env: {
      ZARNFOOD_CENTRAL_URL: central.url,
      NODE_OPTIONS: `--import "data:text/javascript,${encodeURIComponent(fault)}"`,
    },
  });
  hub.process.kill('SIGUSR2');
  const report = { errorName: 'RangeError', errorMessage: 'perdida', screen: 'MainProcess' };
  await vi.waitFor(
    () => expect(central.requests.map(({ body }) => body)).toContainEqual(expect.objectContaining(report)),
    reachServices,
  );
  expect((await fetch(hub.url)).status).toBe(200);
  await hub.stop();
  await central.close();
});
