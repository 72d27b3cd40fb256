import { spawn } from 'node:child_process';

import { isHubOpen, openDoor } from './door.mjs';
import { build, installDependencies, isUpToDate } from './setup.mjs';

if (process.platform === 'win32' && process.argv.includes('--autostart') && process.stdout.isTTY) {
  // Windows opens a console for it when its user signs in. Whoever closed that window would close the restaurant.
  spawn(process.execPath, process.argv.slice(1), { detached: true, stdio: 'ignore', windowsHide: true }).unref();
} else if (!isUpToDate() && (await isHubOpen())) {
  // Its pages would be gone from under it.
  console.error('O ZarnFood está aberto, e há uma versão nova para preparar. Feche-o e rode "npm start" de novo.');
  process.exitCode = 1;
} else {
  installDependencies();
  await build();
  await openDoor();
  await import('../dist/main/index.js');
}
