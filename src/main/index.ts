import { join } from 'node:path';

import { appFolder } from './config/app-folder';

// Loads .env before any module that reads its variables is imported. The program's own folder is searched, too, because
// Windows may start the program in another one.
for (const folder of [process.cwd(), appFolder]) {
  try {
    process.loadEnvFile(join(folder, '.env'));
  } catch {
    // Most installations have no .env file.
  }
}

try {
  const { claimDataFolder } = await import('./shell/instance');
  if (await claimDataFolder()) {
    // Must run before the database is opened. After an interrupted restore, the database file may be missing, and
    // opening it would create an empty one.
    await (await import('./db/restore')).finishInterruptedRestore();
    const { start } = await import('./startup');
    await start();
  }
} catch (error) {
  const { explainTrouble } = await import('./trouble');
  await explainTrouble(error);
}
