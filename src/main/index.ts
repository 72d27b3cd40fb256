import { join } from 'node:path';

import { appFolder } from './config/app-folder';

// Loads the variables in .env before any module that reads them is imported. Looks in the program's folder, too,
// because Windows may start the program with another current folder.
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
    // Must run before the database is opened: after an interrupted restore, opening it might create an empty one.
    await (await import('./db/restore')).finishInterruptedRestore();
    const { start } = await import('./startup');
    await start();
  }
} catch (error) {
  const { explainTrouble } = await import('./trouble');
  await explainTrouble(error);
}
