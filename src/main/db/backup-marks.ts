import type Database from 'better-sqlite3';

/*
 * A restore must know whether the backup was made on this computer or on another one. On another computer, order 101 is
 * a different order. Marks tell the two cases apart.
 *
 * Before each backup, a new random mark is stored in the table `backup_marks` of this computer's database, so the mark
 * is in the backup, too. When a backup is restored, its last mark is looked up in this computer's database. If the mark
 * isn't found, the backup counts as another computer's.
 *
 * When another computer's backup is restored, the rows of both computers are kept, and this computer's rows get new
 * ids. So an order may have another id now than in an earlier backup. The mark of that backup stores the difference in
 * its column `numbers`. The column is null if no other computer's backup has been restored since the mark was stored.
 */

/**
 * How the ids in two databases differ, by table. `{ orders: [150, 0] }` means: order 151 of this database is order 1 of
 * the other one, order 152 is order 2, and so on.
 */
export type IdOffsets = Record<string, [here: number, there: number]>;

/**
 * The value of the column `numbers` if the rows of a backup have kept their ids, although another computer's rows have
 * been added to the database since. It is an empty `IdOffsets`, as JSON.
 */
const JOINED = '{}';

/**
 * Selects the backup's orders and messages that are missing in this computer's database (`present`). If the backup is
 * an earlier copy of that database, none are missing.
 */
const MISSING_ROWS = `
  SELECT id, created_at FROM backup.orders EXCEPT SELECT id, created_at FROM present.orders
  UNION ALL
  SELECT * FROM (SELECT id, sent_at FROM backup.messages EXCEPT SELECT id, sent_at FROM present.messages)`;

/**
 * Stores a random mark in the database, by which the next backup is recognised when it is restored. Call this right
 * before each backup.
 */
export function addBackupMark(database: Database.Database): void {
  database.exec('INSERT INTO backup_marks (mark) VALUES (hex(randomblob(8)))');
}

/**
 * Says how the ids in this computer's database (`present`) and in the backup differ:
 * - `same`: an id means the same row in both.
 * - `joined`: an id means the same row in both, but `present` has got rows of another computer since the backup.
 * - `IdOffsets`: the backup's rows have other ids in `present` now.
 * - `unrelated`: an id means different rows. Usually, the backup was made on another computer.
 */
export function compareWithBackup(connection: Database.Database): 'same' | 'joined' | IdOffsets | 'unrelated' {
  const lastMark = connection.prepare('SELECT mark FROM backup.backup_marks ORDER BY id DESC LIMIT 1').pluck().get();
  // Only an empty backup has no mark. It has no rows whose ids could differ.
  if (!lastMark) return 'same';
  const numbers = connection
    .prepare<[unknown], string | null>('SELECT numbers FROM present.backup_marks WHERE mark = ?')
    .pluck()
    .get(lastMark);
  if (numbers === undefined) return 'unrelated';
  // In backups from earlier versions, the mark is the date when the restaurant was created. Backups of two computers
  // may have the same date, so the rows are compared, too.
  const isCreationDate = connection.prepare('SELECT 1 FROM backup.restaurants WHERE created_at = ?').get(lastMark);
  if (isCreationDate && connection.prepare(MISSING_ROWS).get()) return 'unrelated';
  if (numbers === null) return 'same';
  return numbers === JOINED ? 'joined' : (JSON.parse(numbers) as IdOffsets);
}

/**
 * This computer's database (`original`) and the backup that is being restored (`backup`) have rows in common if an
 * earlier backup of one computer was restored on the other. For each such earlier backup, returns how the ids of its
 * rows differ: for example, order 151 in `original` is order 1 in `backup`.
 */
export function offsetsToSharedBackups(connection: Database.Database): Partial<IdOffsets>[] {
  // `original.numbers` leads to the ids in the earlier backup. The WHERE clause checks that the orders have kept these
  // ids in the database `backup`: the two numbers are equal, or there are none.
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
 * Stores for each earlier backup how its ids differ from those in the restored database (`backup`). Call this after
 * this computer's rows were copied there under new ids (`offsets`).
 */
export function updateBackupMarks(connection: Database.Database, offsets: IdOffsets): void {
  // The backup that is being restored comes from another computer, whose rows keep their ids. So its marks without a
  // difference (null) get `JOINED`: only the rows of this computer were added.
  connection.prepare('UPDATE backup.backup_marks SET numbers = ? WHERE numbers IS NULL').run(JOINED);
  // This computer's rows get new ids. So the marks of its earlier backups get the difference between an order's id in
  // that backup and its new id.
  const add = connection.prepare('INSERT OR IGNORE INTO backup.backup_marks (mark, numbers) VALUES (?, ?)');
  const ownMarks = connection
    .prepare<[], { mark: string; numbers: string | null }>(
      'SELECT mark, numbers FROM original.backup_marks ORDER BY id',
    )
    .all();
  for (const { mark, numbers } of ownMarks) {
    const earlier = JSON.parse(numbers ?? JOINED) as Partial<IdOffsets>;
    const combined = Object.entries(offsets).map(([table, toNewId]) => {
      const toMarkedId = earlier[table] ?? [0, 0];
      // Each pair is valid only for ids above its first number, so the result begins at the greater one. Example: order
      // 1 becomes order 151 (`[0, 150]`), and order 6 was order 1 in the earlier backup (`[5, 0]`). The result is
      // `[155, 0]`: the new order 156 was order 1.
      const last = Math.max(toNewId[0], toMarkedId[0]);
      return [table, [translate(last, toNewId), translate(last, toMarkedId)]];
    });
    add.run(mark, JSON.stringify(Object.fromEntries(combined)));
  }
}

const translate = (id: number, [here, there]: [number, number]): number => id - here + there;
