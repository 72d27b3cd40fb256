import { spawn } from 'node:child_process';

import { build, installDependencies } from './setup.mjs';

if (process.platform === 'win32' && process.argv.includes('--autostart') && process.stdout.isTTY) {
  // Windows opens a console for it when its user signs in. Whoever closed that window would close the restaurant.
  spawn(process.execPath, process.argv.slice(1), { detached: true, stdio: 'ignore', windowsHide: true }).unref();
} else {
  installDependencies();
  await build();
  await import('../dist/main/index.js');
}
