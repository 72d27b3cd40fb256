import type Database from 'better-sqlite3';

/*
 * Whose backup is it, and does this computer's database know its rows?
 *
 * Before each backup, a random mark is stored in the table `backup_marks`, so that the backup holds it, too. A database
 * that has the last mark of a backup has gone on from that backup. The column `numbers` beside the mark says how the
 * ids in this database relate to those in that backup:
 * - null: all rows still have the ids that they have in the backup.
 * - `{}`: so do the backup's rows, but a restore has added another computer's rows since.
 * - `{ "orders": [150, 0] }`: a restore has changed the ids. Order 151 of this database is order 1 of that backup.
 *
 * In the SQL, `backup` is the backup that is being restored, and `present` this computer's database. If its rows get
 * new ids (`renumbering.ts`), `present` is a copy with the new ids, and `original` the database itself.
 */

/** For each table: row `here + n` of this database is row `there + n` of another one, for each n above 0. */
export type IdOffsets = Record<string, [here: number, there: number]>;

/**
 * This value of the column `numbers` means: the backup's rows have kept their ids, but another computer's rows were
 * added since.
 */
const JOINED = '{}';

/**
 * Selects the backup's orders and messages that the present database lacks. If it has gone on from this backup, there
 * are none.
 */
const MISSING_ROWS = `
  SELECT id, created_at FROM backup.orders EXCEPT SELECT id, created_at FROM present.orders
  UNION ALL
  SELECT * FROM (SELECT id, sent_at FROM backup.messages EXCEPT SELECT id, sent_at FROM present.messages)`;

/** Stores a new random mark, which will then be in the next backup, too. Call it right before each backup. */
export function addBackupMark(database: Database.Database): void {
  database.exec('INSERT INTO backup_marks (mark) VALUES (hex(randomblob(8)))');
}

/**
 * Compares the present database with the backup:
 * - `same`: it has gone on from this backup, and the ids are the same.
 * - `joined`: the same, but a restore has added another computer's rows since.
 * - offsets: it has gone on from this backup, and a restore has changed the ids since.
 * - `unrelated`: it hasn't gone on from this backup, which is usually another computer's.
 */
export function compareWithBackup(connection: Database.Database): 'same' | 'joined' | IdOffsets | 'unrelated' {
  const lastMark = connection.prepare('SELECT mark FROM backup.backup_marks ORDER BY id DESC LIMIT 1').pluck().get();
  if (!lastMark) return 'same';
  const numbers = connection
    .prepare<[unknown], string | null>('SELECT numbers FROM present.backup_marks WHERE mark = ?')
    .pluck()
    .get(lastMark);
  if (numbers === undefined) return 'unrelated';
  // Earlier versions had one mark for all backups, the date when the restaurant was created. With that mark, the backup
  // may also be a later one, or another computer's: then it has rows that are missing in the present database.
  const isOldMark = connection.prepare('SELECT 1 FROM backup.restaurants WHERE created_at = ?').get(lastMark);
  if (isOldMark && connection.prepare(MISSING_ROWS).get()) return 'unrelated';
  if (numbers === null) return 'same';
  return numbers === JOINED ? 'joined' : (JSON.parse(numbers) as IdOffsets);
}

/**
 * For each backup that both databases have gone on from, lists how the original database's ids differ from those in
 * that backup. Leaves out backups whose ids have changed in the restored one.
 */
export function offsetsToSharedBackups(connection: Database.Database): Partial<IdOffsets>[] {
  return connection
    .prepare<[], string>(
      `SELECT DISTINCT coalesce(original.numbers, '${JOINED}')
        FROM backup.backup_marks AS backup JOIN original.backup_marks AS original USING (mark)
        WHERE backup.numbers ->> '$.orders[0]' IS backup.numbers ->> '$.orders[1]'`,
    )
    .pluck()
    .all()
    .map((numbers) => JSON.parse(numbers) as Partial<IdOffsets>);
}

/**
 * Notes in the restored backup how its ids relate to those of earlier backups, after this computer's rows were added to
 * it under new ids (`offsets`). So a backup that was made on this computer can still be restored, to undo this restore.
 * The other computer's backups are marked as joined: if one is restored again, this computer's rows stay.
 */
export function updateBackupMarks(connection: Database.Database, offsets: IdOffsets): void {
  connection.prepare('UPDATE backup.backup_marks SET numbers = ? WHERE numbers IS NULL').run(JOINED);
  const add = connection.prepare('INSERT OR IGNORE INTO backup.backup_marks (mark, numbers) VALUES (?, ?)');
  const ownMarks = connection
    .prepare<[], { mark: string; numbers: string | null }>(
      'SELECT mark, numbers FROM original.backup_marks ORDER BY id',
    )
    .all();
  for (const { mark, numbers } of ownMarks) {
    const earlier = JSON.parse(numbers ?? JOINED) as Partial<IdOffsets>;
    const combined = Object.entries(offsets).map(([table, [lastOriginal, lastNew]]) => {
      const [lastBeforeMark, lastInMarked] = earlier[table] ?? [0, 0];
      // Both offsets hold for the rows after the later of the two ids.
      const last = Math.max(lastBeforeMark, lastOriginal);
      return [table, [last - lastOriginal + lastNew, last - lastBeforeMark + lastInMarked]];
    });
    add.run(mark, JSON.stringify(Object.fromEntries(combined)));
  }
}
