import type Database from 'better-sqlite3';

/*
 * Is the backup an earlier copy of this computer's database?
 *
 * Before each backup, a new random mark is stored in the table `backup_marks` of this computer's database, so the mark
 * is in the backup, too. When a backup is restored, its last mark is looked up in the present database. If the mark is
 * found, the backup is an earlier copy of this database.
 *
 * A restore may change the ids of rows. So the column `numbers` beside each mark says how the ids in the database
 * differ from those in the backup with this mark:
 * - null: all rows have the same ids as in the backup.
 * - `{}`: the backup's rows still have the same ids, but a restore has added another computer's rows since.
 * - `{ "orders": [150, 0] }`: a restore has changed the ids. Order 151 of the database is order 1 of the backup.
 *
 * In the SQL, `backup` is the backup that is being restored, and `present` this computer's database. If its rows get
 * new ids (`renumbering.ts`), `present` is a copy with the new ids, and `original` the database itself.
 */

/**
 * How the ids in two databases differ, by table. `{ orders: [150, 0] }` means: order 151 of this database is order 1 of
 * the other one, order 152 is order 2, and so on.
 */
export type IdOffsets = Record<string, [here: number, there: number]>;

/**
 * This value of the column `numbers` means: the backup's rows have kept their ids, but another computer's rows were
 * added since.
 */
const JOINED = '{}';

/**
 * Selects the backup's orders and messages that are missing in the present database. If the backup is an earlier copy
 * of the present database, none are missing.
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
 * - `same`: the backup is an earlier copy of the present database, with the same ids.
 * - `joined`: like `same`, but a restore has added another computer's rows since.
 * - offsets: the backup is an earlier copy of the present database, but a restore has changed the ids since.
 * - `unrelated`: the backup isn't an earlier copy of the present database. Usually it is another computer's.
 */
export function compareWithBackup(connection: Database.Database): 'same' | 'joined' | IdOffsets | 'unrelated' {
  const lastMark = connection.prepare('SELECT mark FROM backup.backup_marks ORDER BY id DESC LIMIT 1').pluck().get();
  if (!lastMark) return 'same';
  const numbers = connection
    .prepare<[unknown], string | null>('SELECT numbers FROM present.backup_marks WHERE mark = ?')
    .pluck()
    .get(lastMark);
  if (numbers === undefined) return 'unrelated';
  // If the mark is the date when the restaurant was created, an earlier version has stored it, and gave all backups the
  // same one. This mark doesn't prove that the backup is an earlier copy, so the rows are compared as well.
  const isOldMark = connection.prepare('SELECT 1 FROM backup.restaurants WHERE created_at = ?').get(lastMark);
  if (isOldMark && connection.prepare(MISSING_ROWS).get()) return 'unrelated';
  if (numbers === null) return 'same';
  return numbers === JOINED ? 'joined' : (JSON.parse(numbers) as IdOffsets);
}

/**
 * Both databases may have rows from the same older backup. Its mark is then in both. Returns how the ids of such rows
 * in `original` differ from their ids in `backup`. An older backup whose rows have got new ids in `backup` is left out.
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
 * Updates the marks in the restored backup, after this computer's rows were added to it under new ids (`offsets`):
 * - This computer's own marks are added, together with the difference between the old and the new ids. If one of its
 *   own backups is restored later, the rows get their old ids back.
 * - The other computer's marks get the value `{}`. If one of its backups is restored again, this computer's rows stay.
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
      // Combines two changes of ids: the earlier one, since the marked backup was made, and the present one. Each
      // changes only the ids after a certain one, so both together apply only after the higher of these two ids.
      const last = Math.max(lastBeforeMark, lastOriginal);
      return [table, [last - lastOriginal + lastNew, last - lastBeforeMark + lastInMarked]];
    });
    add.run(mark, JSON.stringify(Object.fromEntries(combined)));
  }
}
