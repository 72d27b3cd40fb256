import { phoneDigits } from '@shared/utils/search';
import Database from 'better-sqlite3';

import { compareWithBackup } from './backup-marks';
import { incomingFile } from './database-file';
import {
  COPY_ALL_SALES,
  COPY_CHATS,
  COPY_BACKUP_MARKS,
  COPY_MENU_LINKS,
  COPY_OPEN_ORDERS,
  COPY_PHONES,
  COPY_STORES,
  RESERVE_USED_IDS,
} from './kept-rows';
import { copyUnderNewIds } from './renumbering';

/*
 * What does a restore keep? Example: a backup was made at noon, and staff restore it in the evening. This undoes the
 * counter sales of the afternoon. Open iFood orders are kept, because iFood doesn't send them again. They are copied to
 * the backup before it replaces this computer's database.
 *
 * A backup from another computer isn't an earlier state of this one, so there is nothing to undo: all orders of this
 * computer are kept.
 */

const IDS_SKIPPED_AFTER_DAMAGE = 1000;

export function dropFinishedTasks(backup: Database.Database): void {
  backup.exec(`
    -- These tickets and messages may have been printed and sent since the backup. Printed again, a ticket would make the
    -- kitchen cook its dishes a second time.
    DELETE FROM outbox WHERE kind IN ('confirmation', 'full', 'kitchen', 'message');
    -- A marketplace may have received an order's new status since the backup, and then refuses it. With started_at, such
    -- a refusal counts as a success, and staff get no notice.
    UPDATE outbox SET started_at = noted_at WHERE kind = 'status';
  `);
}

export function noteRestoreForNextStart(backup: Database.Database): void {
  backup.exec(`REPLACE INTO settings (key, value) VALUES
    ('backup_restored_at', ${Date.now()}), ('backup_is_new', 'true'), ('backup_lacks_pictures', 'true')`);
}

export function keepAcrossRestore(file: string): void {
  const connection = new Database(':memory:');
  connection.function('phone_digits', { deterministic: true }, phoneDigits);
  try {
    connection.prepare('ATTACH ? AS backup').run(incomingFile(file));
    copyKeptRows(connection, file);
  } finally {
    connection.close();
  }
}

function copyKeptRows(connection: Database.Database, file: string): void {
  let failure: unknown;
  // Runs one step of the copying. If it fails, the other steps still run, because a damaged database may be readable in
  // part.
  const attempt = (step: () => void) => {
    try {
      step();
    } catch (error) {
      failure ??= error;
    }
  };
  const copy = (rows: string) => attempt(connection.transaction(() => connection.exec(rows)));

  attempt(() => connection.prepare('ATTACH ? AS present').run(file));
  copy(RESERVE_USED_IDS + COPY_STORES);
  attempt(() => {
    const relation = compareWithBackup(connection);
    if (relation === 'same') {
      return [COPY_MENU_LINKS, COPY_PHONES, COPY_CHATS, COPY_OPEN_ORDERS, COPY_BACKUP_MARKS].forEach(copy);
    }
    if (relation === 'merged_with_another_computer') {
      return [COPY_MENU_LINKS, COPY_PHONES, COPY_ALL_SALES + COPY_BACKUP_MARKS].forEach(copy);
    }
    const offsets = relation === 'unrelated' ? undefined : relation;
    copyUnderNewIds(connection, file, offsets, () => connection.exec(COPY_ALL_SALES));
  });
  if (!failure) return;
  console.warn('[DB] O que o banco atual sabia dos canais de venda não pôde ser lido:', failure);
  connection.exec(`UPDATE backup.sqlite_sequence SET seq = seq + ${IDS_SKIPPED_AFTER_DAMAGE}`);
}
