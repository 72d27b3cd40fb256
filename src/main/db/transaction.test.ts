/*
 * Checks that writes and queued effects share the fate of their transaction: a commit runs the
 * effects in order, and a rollback drops them.
 */
import { settings } from '@shared/db/schema';
import { beforeAll, expect, test } from 'vitest';

import { afterCommit, db, runMigrations, transaction } from '.';
import { writeSetting } from './settings';

beforeAll(() => runMigrations());

test('a task that is passed to `afterCommit` runs only after the database transaction is committed', () => {
  const told: string[] = [];
  const tell = (what: string) => afterCommit(() => told.push(what));

  transaction(() => {
    writeSetting('backup_auto', true);
    tell('sale');
    // The error is caught inside the outer body, so only the joined inner transaction rolls back:
    // the queue shrinks from two effects to one, keeping `sale`.
    expect(() =>
      transaction(() => {
        writeSetting('stock_enabled', true);
        tell('discount');
        throw new Error('refused');
      }),
    ).toThrow('refused');
    tell('receipt');
    expect(told).toEqual([]);
  });
  expect(told).toEqual(['sale', 'receipt']);

  expect(() =>
    transaction(() => {
      writeSetting('ai_provider', 'outro');
      tell('lost');
      throw new Error('refused');
    }),
  ).toThrow('refused');
  expect(told).toEqual(['sale', 'receipt']);
  // The rows of both failed transactions are gone too, including the one nested in a committed
  // transaction.
  expect(db.select({ key: settings.key }).from(settings).all()).toEqual([{ key: 'backup_auto' }]);
});

test('the second of two tasks that wait for a database commit still runs if the first one fails', () => {
  const told: string[] = [];
  transaction(() => {
    afterCommit(() => {
      // `run` logs this error instead of passing it on, so the loop over the effects continues.
      throw new Error('paper jam');
    });
    afterCommit(() => told.push('receipt'));
  });
  expect(told).toEqual(['receipt']);
});
