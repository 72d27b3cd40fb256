import { phoneDigits } from '@shared/utils/search';
import Database from 'better-sqlite3';

import { compareWithBackup } from './backup-marks';
import { incomingFile } from './database-file';
import {
  COPY_ALL_SALES,
  COPY_CHATS,
  COPY_MARKS,
  COPY_MENU_LINKS,
  COPY_OPEN_ORDERS,
  COPY_PHONES,
  COPY_STORES,
  RESERVE_USED_IDS,
} from './kept-rows';
import { copyUnderNewIds } from './renumbering';

/*
 * What does a restore keep?
 *
 * A restore puts a backup in the place of this computer's database, and so undoes what happened since the backup was
 * made. But iFood doesn't send an open order twice, and WhatsApp delivers a message only once. So before the backup
 * takes its place, new messages and open orders from marketplaces, the web menu and WhatsApp are copied to the backup.
 *
 * The plain case is a backup that was made on this computer. Order 101 came in since: if it is an open order from
 * iFood, it is copied, under the same id. If it was sold at the counter, it is gone, even if it was open.
 *
 * The other case is another computer's backup: for example, the old computer's backup is restored on a new one that has
 * already sold something. The owner wants the old data back, not the new sales undone. So all orders of this computer
 * are copied. Both databases have an order 101: the backup's rows keep their ids, and this computer's rows get new ones
 * (`renumbering.ts`).
 *
 * `backup-marks.ts` tells the cases apart. `kept-rows.ts` lists the rows that are copied.
 */

/**
 * If this computer's database is damaged, it is unknown which ids it has used since the backup. Each table then skips
 * this many ids, so that new rows don't get used ones.
 */
const SKIPPED_IDS = 1000;

/**
 * Deletes all tickets and messages from the backup's queue of tasks. They may have been printed and sent since the
 * backup was made, and that must not happen twice.
 */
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

/**
 * Stores in the backup that it was restored. The program then hands unfinished chats over to staff at its next start,
 * sends the restored menu to the marketplaces, and downloads missing pictures from the web menu.
 */
export function noteRestore(backup: Database.Database): void {
  backup.exec(`REPLACE INTO settings (key, value) VALUES
    ('backup_restored_at', ${Date.now()}), ('backup_is_new', 'true'), ('backup_lacks_pictures', 'true')`);
}

/**
 * Copies to the backup the rows that a restore must not undo, such as open orders from iFood. Call it when the present
 * database is closed, and before the backup takes its place.
 * @param file The present database. The unpacked backup lies beside it.
 */
export function keepAcrossRestore(file: string): void {
  // The connection opens an empty database in memory. The backup is attached to it under the name `backup`, and
  // `copyKeptRows` attaches this computer's database as `present`.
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
      return [COPY_MENU_LINKS, COPY_PHONES, COPY_CHATS, COPY_OPEN_ORDERS, COPY_MARKS].forEach(copy);
    }
    if (relation === 'joined') return [COPY_MENU_LINKS, COPY_PHONES, COPY_ALL_SALES + COPY_MARKS].forEach(copy);
    const offsets = relation === 'unrelated' ? undefined : relation;
    copyUnderNewIds(connection, file, offsets, () => connection.exec(COPY_ALL_SALES));
  });
  if (!failure) return;
  console.warn('[DB] O que o banco atual sabia dos canais de venda não pôde ser lido:', failure);
  connection.exec(`UPDATE backup.sqlite_sequence SET seq = seq + ${SKIPPED_IDS}`);
}
