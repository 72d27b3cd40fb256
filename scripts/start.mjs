import { spawn } from 'node:child_process';

import { isHubRunning, openHubSocket } from './hub-socket.mjs';
import { build, installDependencies, isUpToDate } from './setup.mjs';

if (process.platform === 'win32' && process.argv.includes('--autostart') && process.stdout.isTTY) {
  // When the user signs in, Windows starts this script in a console window, and closing that window would end the hub.
  // So the hub runs in a second process without a console.
  spawn(process.execPath, process.argv.slice(1), { detached: true, stdio: 'ignore', windowsHide: true }).unref();
} else if (!isUpToDate() && (await isHubRunning())) {
  // Building would replace the pages that the running hub still serves.
  console.error('O ZarnFood está aberto, e há uma versão nova para preparar. Feche-o e rode "npm start" de novo.');
  process.exitCode = 1;
} else {
  installDependencies();
  await build();
  await openHubSocket();
  await import('../dist/main/index.js');
}
