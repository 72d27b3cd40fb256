import { settings } from '@shared/db/schema';
import { expect, test } from 'vitest';

import { afterCommit, db, runMigrations, transaction } from '.';
import { writeSetting } from './settings';

test("effects such as printing run only after their transaction is stored, and one that fails doesn't stop the others", async () => {
  await runMigrations();
  const told: string[] = [];
  const tell = (what: string) => afterCommit(() => told.push(what));

  transaction(() => {
    writeSetting('backup_auto', true);
    tell('sale');
    expect(() =>
      transaction(() => {
        writeSetting('stock_enabled', true);
        tell('discount');
        throw new Error('refused');
      }),
    ).toThrow('refused');
    afterCommit(() => {
      throw new Error('paper jam');
    });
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
  expect(db.select({ key: settings.key }).from(settings).all()).toEqual([{ key: 'backup_auto' }]);
});
