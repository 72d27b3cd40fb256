import { join } from 'node:path';

import { appFolder } from './config/app-folder';

// Before anything that reads its configuration is loaded. Variables that are set already win. Windows starts the
// program in a folder of its own choice.
for (const folder of [process.cwd(), appFolder]) {
  try {
    process.loadEnvFile(join(folder, '.env'));
  } catch {
    // An installed copy has none.
  }
}

try {
  const { claimDataFolder } = await import('./shell/instance');
  if (await claimDataFolder()) {
    // Opening would make an empty database where a restore was cut short.
    await (await import('./db/restore')).finishInterruptedRestore();
    const { start } = await import('./startup');
    await start();
  }
} catch (error) {
  const { explainTrouble } = await import('./trouble');
  await explainTrouble(error);
}
