/*
 * Starts the hub as a real process and checks how it copes with bad starts and crashes: a folder
 * already in use, a killed predecessor, a failed migration, a damaged database, an unusable folder
 * and an uncaught exception. Most tests prepare a data folder, start a hub on it and judge it from
 * outside, by its output, its HTTP answers and the files it leaves. Faults inside the process are
 * injected with `runBeforeHub()`.
 */
import { existsSync, mkdtempSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { userDataFolder } from '@main/config/paths';
import Database from 'better-sqlite3';
import { expect, test, vi } from 'vitest';

import { startCentralServer } from './peers/central-server';
import { openPage, startHub } from './support/hub';
import { openRestaurant } from './support/restaurant';

/**
 * Each call creates another folder with a random suffix, so tests don't meet each other's database
 * or lock.
 */
const newFolder = () => mkdtempSync(join(userDataFolder, 'hub-'));
/**
 * Vitest's `waitFor()` gives up after one second by default, which is short for a whole program to
 * start.
 */
const reachServices = { timeout: 20_000 };

/** Environment that makes Node run a script before the hub's own code. */
const runBeforeHub = (script: string) => ({
  NODE_OPTIONS: `--import "data:text/javascript,${encodeURIComponent(script)}"`,
});

test('ZarnFood can’t be started twice with the same data folder', async () => {
  const dataFolder = newFolder();
  const first = await startHub({ dataFolder });
  // The first hub must still be running here, as the refusal depends on it.
  await expect(startHub({ dataFolder })).rejects.toThrow('já está aberto');
  await first.stop();
});

test('ZarnFood can start again after its process was killed', async () => {
  const dataFolder = newFolder();
  const first = await startHub({ dataFolder });
  await first.kill();
  // On Windows, `process.kill()` ends the process at once. This hub runs with such a `process.kill()`, to check that no
  // library calls it when the hub gets a signal: the hub couldn't close its database any more.
  const next = await startHub({ dataFolder, env: runBeforeHub('process.kill = () => process.exit(1)') });
  expect(new URL(next.url).port).toBe(new URL(first.url).port); // another port would lose the pages' local storage
  // The port is the same, so the difference lies in another part of the URL.
  expect(next.url).not.toBe(first.url);
  await next.stop();
  // The replaced `process.kill()` would have exited with 1.
  expect(next.process.exitCode).toBe(0);
  // SQLite removes this file when the last connection closes properly, so its absence shows that
  // the hub closed its database.
  expect(existsSync(join(dataFolder, 'restaurante.db-wal'))).toBe(false);
});

test('the hub’s window and services start even if a database migration has failed', async () => {
  const dataFolder = newFolder();
  // SQLite doesn't allow a table and a view of the same name, so this view blocks a migration that
  // creates `restaurants`.
  new Database(join(dataFolder, 'restaurante.db')).exec('CREATE VIEW restaurants AS SELECT 1').close();
  const hub = await startHub({ dataFolder });
  // Waiting comes first: the check below that a text is missing would prove nothing while the hub
  // is still starting.
  await vi.waitFor(() => expect(hub.output()).toContain('Todos os serviços secundários iniciados'), reachServices);
  expect(hub.output()).toContain('[Main] FALHA CRÍTICA na inicialização do banco:');
  expect(hub.output()).not.toContain('Seed completed');
  expect((await fetch(hub.url)).status).toBe(200);
  await hub.stop();
});

test('if the database is damaged when ZarnFood starts, staff can restore the newest undamaged backup with one click', async () => {
  const dataFolder = newFolder();
  const { hub: yesterday, ask } = await openRestaurant({ dataFolder });
  await ask('backup:create');
  await yesterday.stop();
  // The file keeps SQLite's opening signature, but what follows isn't a database.
  writeFileSync(join(dataFolder, 'restaurante.db'), 'SQLite format 3\0, and then the power went');
  // By its name this is the newest backup, but it isn't valid gzip. The restore has to pass over
  // it and offer the one made above.
  writeFileSync(join(dataFolder, 'backups', 'torvane_backup_2099-01-01_06-00.db.gz'), 'torn');

  // Child processes inherit `NODE_OPTIONS`, so a process that the hub starts adds its id too. The
  // double quotes leave `${process.pid}` for that process to fill in.
  const noteProcess = "import { appendFileSync } from 'node:fs'; appendFileSync('processes', `${process.pid}\n`)";
  const hub = await startHub({ dataFolder, env: runBeforeHub(noteProcess) });
  const page = await openPage(hub.url);
  await page.locator('::-p-text(Os dados do restaurante estão danificados)').wait();
  await page.locator('::-p-aria([name="Restaurar este backup"])').click();
  await page.locator('::-p-aria([name="Novo Pedido"])').wait(); // the order board opens: Ana is still signed in
  // Ends the process that started last, which needn't be `hub.process`. With '41\n57\n' in the
  // file, this is 57. Without `trim()`, the last part would be empty and become 0, and on POSIX
  // systems signal 0's target is the test's own process group.
  process.kill(Number(readFileSync(join(dataFolder, 'processes'), 'utf8').trim().split('\n').at(-1)));
  // The damaged database must be kept under another name, with its content unchanged.
  const damaged = readdirSync(dataFolder).find((name) => name.includes('danificado'));
  expect(readFileSync(join(dataFolder, damaged!), 'utf8')).toContain('the power went');
});

test('if the data folder can’t be used, ZarnFood’s window shows an error with the folder’s path', async () => {
  const file = join(newFolder(), 'a-file');
  writeFileSync(file, '');
  const unplugged = join(newFolder(), 'disk');
  symlinkSync('/nowhere/disk', unplugged);
  // Two kinds of unusable path: a file where a folder is expected, and a link whose target doesn't
  // exist.
  for (const folder of [file, unplugged]) {
    const hub = await startHub({ env: { ZARNFOOD_DATA: folder } });
    const answer = await (await fetch(hub.url)).text();
    expect(answer).toContain('A pasta de dados não está acessível');
    expect(answer).toContain(folder);
    await hub.stop();
  }
});

test('after an uncaught exception, the hub reports the error and keeps running, even if its terminal was closed', async () => {
  const central = await startCentralServer();
  // The error is thrown from a timer, so no `try` block in the hub's code can catch it.
  const fault = "process.on('SIGUSR2', () => setTimeout(() => { throw new RangeError('perdida') }))";
  const hub = await startHub({
    env: { ZARNFOOD_CENTRAL_URL: central.url, ...runBeforeHub(fault) },
  });
  await vi.waitFor(() => expect(hub.output()).toContain('Todos os serviços secundários iniciados'), reachServices);
  // With the reading ends closed, the hub's later writes to its output fail, as they do after a
  // terminal is closed. This has to wait until the services' message has been read.
  hub.process.stdout!.destroy();
  hub.process.stderr!.destroy();
  hub.process.kill('SIGUSR2');
  const report = { errorName: 'RangeError', errorMessage: 'perdida', screen: 'MainProcess' };
  // The output can't be read any more, so the report to the central server is the evidence.
  await vi.waitFor(
    () => expect(central.requests.map(({ body }) => body)).toContainEqual(expect.objectContaining(report)),
    reachServices,
  );
  expect((await fetch(hub.url)).status).toBe(200);
  await hub.stop();
  await central.close();
});
