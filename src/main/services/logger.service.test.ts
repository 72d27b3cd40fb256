/*
 * Checks what the logger writes to today's file and what it reports to the central server.
 * `logged` runs an action and parses the lines it added, while `reports` collects the error
 * reports. The tests cover secrets, clashing field names, data that can't be serialised and the
 * deletion of old files.
 */
import { existsSync, mkdirSync, readFileSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { writeSetting } from '@main/db/settings';
import type { ErrorReport } from '@shared/channels/logger';
import { freshDatabase } from '@tests/support/database';
import { beforeEach, describe, expect, test } from 'vitest';

import { loggerService } from './logger.service';
import { dayLogFile } from './logging/log-files';

const reports: ErrorReport[] = [];
// Each report is recorded and then fails. If that failure were itself logged as an error and
// reported, the checks for exactly one report would break.
loggerService.reportErrorsTo(async (report) => {
  reports.push(report);
  throw new Error('a report that fails must reach nobody');
});
// Empties the array in place, because the callback above keeps pushing to this same one. `void`
// keeps the removed items from being returned to the hook.
beforeEach(() => void reports.splice(0));

/** The entries that `act` adds to today's log file. */
function logged(act: () => void): Record<string, unknown>[] {
  // The file is read again right after `act`, so this works only as long as entries are written
  // synchronously. Both positions count characters of the decoded text, so accented letters don't
  // shift the cut.
  const before = readFileSync(dayLogFile, 'utf8').length;
  act();
  // Each entry ends with a line break, so the last piece after splitting is empty and is dropped.
  const added = readFileSync(dayLogFile, 'utf8').slice(before).split('\n').slice(0, -1);
  return added.map((line) => JSON.parse(line) as Record<string, unknown>);
}

test('a log entry contains the logged data, but no passwords or tokens', () => {
  // The photo is one character over the limit of 5000, the shortest text that must be cut.
  const data = { password: '123', session: { accessToken: 'abc' }, count: 3, photo: 'x'.repeat(5001) };
  const [entry] = logged(() => loggerService.info('Auth', 'Entrou por /login?token=abc', data));

  expect(Object.keys(entry!).slice(0, 2)).toEqual(['level', 'time']);
  expect(entry).toMatchObject({
    level: 30,
    time: expect.stringMatching(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}[+-]\d\d:\d\d$/),
    module: 'Auth',
    password: '[REDACTED]',
    session: { accessToken: '[REDACTED]' },
    count: 3,
    photo: `${'x'.repeat(5000)}...[truncated]`,
    msg: 'Entrou por /login?token=[REDACTED]',
  });
  // Secrets are blanked in the log entry alone; the caller's object keeps its token.
  expect(data.session.accessToken).toBe('abc');
});

test('a log entry keeps its level and message, even if the logged data has fields with the same names', () => {
  // Logged fields normally sit beside `level` and `msg`. Because these two would clash, the whole
  // object moves under `data`.
  const [entry] = logged(() => loggerService.warn('Estoque', 'Acabou', { level: 'critical', msg: 'x' }));
  expect(entry).toMatchObject({ level: 40, msg: 'Acabou', data: { level: 'critical', msg: 'x' } });
});

// An `Error` gives the report its own name and message. A string is added to the message, and any
// other value adds nothing; both take their name from the module, as in `BackupError`.
test.each([
  [new TypeError('quebrou'), { errorName: 'TypeError', errorMessage: 'Backup: Falhou - quebrou' }],
  ['sem espaço', { errorName: 'BackupError', errorMessage: 'Backup: Falhou - sem espaço', stackTrace: null }],
  [{ code: 5 }, { errorName: 'BackupError', errorMessage: 'Backup: Falhou' }],
])('an error is logged and reported to the central server: %s', (error, report) => {
  const [entry] = logged(() => loggerService.error('Backup', 'Falhou', error));
  expect(entry?.error).toEqual(
    error instanceof Error ? { name: error.name, message: error.message, stack: error.stack } : error,
  );
  expect(reports).toEqual([expect.objectContaining({ ...report, screen: 'Module:Backup' })]);
});

test('console output is logged without secrets, and console errors are also reported to the central server', () => {
  const title = 'x'.repeat(150);
  const [info, error] = logged(() => {
    console.log('[Main]', null, { token: 'abc' }, 7);
    console.error(title, { password: '123' }, new RangeError('fora'));
  });
  expect(info).toMatchObject({ level: 30, source: 'console', msg: '[Main] null {"token":"[REDACTED]"} 7' });
  expect(error).toMatchObject({ level: 50, error: { name: 'RangeError', message: 'fora' } });
  // The title has 150 characters and the report's `action` keeps the first 100. The error is found
  // although it is the third argument.
  expect(reports).toMatchObject([{ errorName: 'RangeError', screen: 'MainProcess', action: title.slice(0, 100) }]);
  expect(JSON.stringify([error, reports])).not.toContain('123');
});

test('logged HTTP requests and responses contain no tokens, neither in the address nor in the bodies', () => {
  const url = 'https://loja.example/orders?auth_token=abc&page=2';
  const entries = logged(() => {
    loggerService.logHttpRequest('99Food', 'POST', url, { Authorization: 'Bearer abc' }, '{"clientSecret":"abc"}');
    loggerService.logHttpResponse('99Food', 'POST', url, 200, {}, { refresh_token: 'abc' }, 0);
  });
  // The request's body has 22 characters. Written as a JSON string it gains two quotes around it
  // and four backslashes, which makes the 28 in `bodySize`.
  expect(entries).toMatchObject([
    { type: 'HTTP_REQUEST', url: 'https://loja.example/orders?auth_token=[REDACTED]&page=2', bodySize: 28 },
    { type: 'HTTP_REQUEST_BODY', msg: '{"clientSecret":"[REDACTED]"}' },
    { type: 'HTTP_RESPONSE', msg: expect.stringMatching(/-> 200$/) },
    { type: 'HTTP_RESPONSE_BODY', msg: '{"refresh_token":"[REDACTED]"}' },
  ]);
  // A duration of 0 was passed, and the entry leaves the field out.
  expect(entries[2]).not.toHaveProperty('duration');
  expect(JSON.stringify(entries)).not.toContain('abc');
});

test('logging never throws, not even for circular or unreadable data', () => {
  // Two obstacles in one object: `JSON.stringify` throws on a bigint and also on an object that
  // contains itself.
  const circular: Record<string, unknown> = { big: 10n };
  circular.itself = circular;
  const hostile = {
    get price(): number {
      throw new Error('não leia');
    },
  };
  const entries = logged(() => {
    for (const data of [circular, hostile, { toJSON: 1 }, 'texto', [1, 2]]) loggerService.info('Teste', 'x', data);
  });
  // None of the five may be lost, not even the one whose getter throws when it is read.
  expect(entries).toHaveLength(5);
  expect(entries[0]).toMatchObject({ big: '10', itself: '[circular]' });
  expect(entries[4]).toMatchObject({ data: [1, 2] });
});

describe('retention', () => {
  // Creates an empty log file and sets its modification date back by the given number of days.
  const logFile = (name: string, daysOld: number) => {
    const path = join(loggerService.getLogPath(), name);
    writeFileSync(path, '');
    const changed = new Date(Date.now() - daysOld * 24 * 60 * 60 * 1000);
    utimesSync(path, changed, changed);
    return path;
  };
  // The retention setting lives in the database, so the 7 days saved by one test must not reach
  // the next.
  beforeEach(async () => {
    await freshDatabase();
  });

  test('log files are deleted after 30 days, or after the number of days in the settings', async () => {
    // One file on either side of the default of 30 days.
    const [old, recent] = [logFile('2026-01-01.log', 31), logFile('ifood-interactions.log', 29)];
    await loggerService.cleanOldLogs();
    expect([old, recent].map((path) => existsSync(path))).toEqual([false, true]);

    writeSetting('log_keep_days', 7);
    await loggerService.cleanOldLogs();
    expect(existsSync(recent)).toBe(false);
    // A comparison with NaN is always false, so such a number of days has to be refused instead of
    // used.
    await expect(loggerService.cleanOldLogs(Number.NaN)).rejects.toThrow('dias');
  });

  test('if one old log file can’t be deleted, the other old ones are still deleted, and logging continues', async () => {
    // A folder with the name of a log file can't be deleted the way a file can, which gives a
    // dependable failure.
    const undeletable = join(loggerService.getLogPath(), '0000-00-00.log');
    mkdirSync(undeletable);
    const old = logFile('2026-01-01.log', 1);
    // With 0 days, the file from yesterday is old as well. The error names the entry that failed,
    // yet the other file must be gone.
    await expect(loggerService.cleanOldLogs(0)).rejects.toThrow('0000-00-00.log');
    expect(existsSync(old)).toBe(false);

    // Cleaning with 0 days must not keep later entries from reaching today's file.
    loggerService.info('Teste', 'depois da limpeza');
    expect(readFileSync(dayLogFile, 'utf8')).toContain('depois da limpeza');
  });
});
