import type Database from 'better-sqlite3';

/*
 * Is the backup an earlier copy of this computer's database?
 *
 * Before each backup, a random mark is stored in the table `backup_marks`, so that the backup holds it, too. If a
 * database has the last mark of a backup, that backup is an earlier copy of it. The column `numbers` beside the mark
 * says how the ids in the database relate to those in the backup:
 * - null: all rows still have the ids that they have in the backup.
 * - `{}`: the backup's rows still have these ids, but a restore has added another computer's rows since.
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
 * Selects the backup's orders and messages that the present database lacks. There are none if the backup is an earlier
 * copy of it.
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
 * - `same`: the backup is an earlier copy of it, with the same ids.
 * - `joined`: like `same`, but a restore has added another computer's rows since.
 * - offsets: the backup is an earlier copy of it, but a restore has changed the ids since.
 * - `unrelated`: the backup isn't an earlier copy of it. Usually it is another computer's.
 */
export function compareWithBackup(connection: Database.Database): 'same' | 'joined' | IdOffsets | 'unrelated' {
  const lastMark = connection.prepare('SELECT mark FROM backup.backup_marks ORDER BY id DESC LIMIT 1').pluck().get();
  if (!lastMark) return 'same';
  const numbers = connection
    .prepare<[unknown], string | null>('SELECT numbers FROM present.backup_marks WHERE mark = ?')
    .pluck()
    .get(lastMark);
  if (numbers === undefined) return 'unrelated';
  // Earlier versions gave all backups the same mark, the date when the restaurant was created. So this mark doesn't
  // prove that the backup is an earlier copy. It isn't one if it has rows that the present database lacks.
  const isOldMark = connection.prepare('SELECT 1 FROM backup.restaurants WHERE created_at = ?').get(lastMark);
  if (isOldMark && connection.prepare(MISSING_ROWS).get()) return 'unrelated';
  if (numbers === null) return 'same';
  return numbers === JOINED ? 'joined' : (JSON.parse(numbers) as IdOffsets);
}

/**
 * Both databases may contain the rows of the same older backup. For each such older backup, returns how the ids of
 * these rows in `original` differ from their ids in `backup`. Older backups whose rows have new ids in `backup` are
 * left out.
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
 * Stores in the restored backup how its ids differ from those in earlier backups, now that this computer's rows were
 * added under new ids (`offsets`). If one of this computer's own backups is restored later, its rows get their old ids
 * back. The other computer's backups are marked as joined: if one of them is restored again, this computer's rows stay.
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
      // Adds up two changes of ids: from the marked backup to `original`, and from `original` to the restored backup.
      // Each applies only to the rows after a certain id, so both apply only to the rows after the higher of the two.
      const last = Math.max(lastBeforeMark, lastOriginal);
      return [table, [last - lastOriginal + lastNew, last - lastBeforeMark + lastInMarked]];
    });
    add.run(mark, JSON.stringify(Object.fromEntries(combined)));
  }
}
