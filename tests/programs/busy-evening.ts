import { writeSync } from 'node:fs';
import { setImmediate as breathe } from 'node:timers/promises';

import { runMigrations, sqlite } from '@main/db';
import { runSeed } from '@main/db/seed';
import { BackupService } from '@main/services/backup.service';

// Tests start this program and kill it in the middle of its work. Without an argument, it stores orders and makes
// backups until it is killed. With the path of a backup as its argument, it restores that backup.
const backupToRestore = process.argv[2];
const backups = new BackupService(() => {});
const tell = (line: string): void => void writeSync(1, `> ${line}\n`);

await runMigrations(`${process.cwd()}/migrations`);
await runSeed();

if (backupToRestore) {
  tell('restoring');
  await backups.restoreBackup(backupToRestore);
  tell('restored');
  setInterval(() => {}, 1000);
} else {
  void takeBackups();
  await takeOrders();
}

async function takeOrders(): Promise<never> {
  const insert = sqlite.prepare("INSERT INTO settings (key, value) VALUES (?, '')");
  for (let number = 1; ; number++) {
    const order = `order-${process.pid}-${number}`;
    insert.run(order);
    tell(order);
    await breathe();
  }
}

async function takeBackups(): Promise<never> {
  for (;;) {
    await backups.createBackup();
    tell('backup taken');
  }
}
