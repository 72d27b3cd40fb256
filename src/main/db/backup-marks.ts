import type Database from 'better-sqlite3';

/*
 * Tells whether a backup was made from this computer's database. Right before each backup, a random text is stored in
 * the table `backup_marks`, so the backup contains the text, too. A restore looks for it in this computer's database.
 */

export type IdOffsetsByTable = Record<string, [here: number, inBackup: number]>;

const NO_OFFSETS = '{}';

/** Selects the backup's orders and messages that this computer's database (`present`) lacks. */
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

export function compareWithBackup(
  connection: Database.Database,
): 'same' | 'merged_with_another_computer' | IdOffsetsByTable | 'unrelated' {
  const lastMark = connection.prepare('SELECT mark FROM backup.backup_marks ORDER BY id DESC LIMIT 1').pluck().get();
  if (!lastMark) return 'same';
  const numbers = connection
    .prepare<[unknown], string | null>('SELECT numbers FROM present.backup_marks WHERE mark = ?')
    .pluck()
    .get(lastMark);
  if (numbers === undefined) return 'unrelated';
  const mayBeAnotherComputers = connection
    .prepare('SELECT 1 FROM backup.restaurants WHERE created_at = ?')
    .get(lastMark);
  if (mayBeAnotherComputers && connection.prepare(MISSING_ROWS).get()) return 'unrelated';
  if (numbers === null) return 'same';
  return numbers === NO_OFFSETS ? 'merged_with_another_computer' : (JSON.parse(numbers) as IdOffsetsByTable);
}

export function findPossibleOffsets(connection: Database.Database): Partial<IdOffsetsByTable>[] {
  const ordersKeptIdsInBackup = "backup.numbers ->> '$.orders[0]' IS backup.numbers ->> '$.orders[1]'";
  return connection
    .prepare<[], string>(
      `SELECT DISTINCT coalesce(original.numbers, '${NO_OFFSETS}')
        FROM backup.backup_marks AS backup JOIN original.backup_marks AS original USING (mark)
        WHERE ${ordersKeptIdsInBackup}`,
    )
    .pluck()
    .all()
    .map((numbers) => JSON.parse(numbers) as Partial<IdOffsetsByTable>);
}

export function updateBackupMarks(connection: Database.Database, offsets: IdOffsetsByTable): void {
  const markAsMerged = 'UPDATE backup.backup_marks SET numbers = ? WHERE numbers IS NULL';
  connection.prepare(markAsMerged).run(NO_OFFSETS);
  const add = connection.prepare('INSERT OR IGNORE INTO backup.backup_marks (mark, numbers) VALUES (?, ?)');
  const ownMarks = connection
    .prepare<[], { mark: string; numbers: string | null }>(
      'SELECT mark, numbers FROM original.backup_marks ORDER BY id',
    )
    .all();
  for (const { mark, numbers } of ownMarks) {
    const earlier = JSON.parse(numbers ?? NO_OFFSETS) as Partial<IdOffsetsByTable>;
    const combined = Object.entries(offsets).map(([table, toNewId]) => {
      const toMarkedId = earlier[table] ?? [0, 0];
      const lastWithoutOffset = Math.max(toNewId[0], toMarkedId[0]);
      return [table, [translate(lastWithoutOffset, toNewId), translate(lastWithoutOffset, toMarkedId)]];
    });
    add.run(mark, JSON.stringify(Object.fromEntries(combined)));
  }
}

const translate = (id: number, [here, inBackup]: [number, number]): number => id - here + inBackup;
