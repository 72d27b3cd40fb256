import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';

import { installDependencies, root } from './setup.mjs';

installDependencies();
const vite = await import('vite');

// The hub shows these pages on its own address, where they find the back end.
const pages = await vite.createServer({
  configFile: join(root, 'vite.config.ts'),
  server: { ws: { clientPort: 5183 } },
});
await pages.listen();

let hub;
let restarting = Promise.resolve();

// Beside the built program, which `npm start` may be running.
const backEnd = await vite.build({
  configFile: join(root, 'vite.main.config.ts'),
  logLevel: 'warn',
  build: { outDir: 'dist/main-dev', watch: {} },
});
backEnd.on('event', (event) => {
  if (event.code === 'ERROR') console.error(event.error.message);
  if (event.code === 'BUNDLE_END') restarting = restarting.then(restart);
});

/** Open pages find the new one by themselves: while developing, the address and its key stay. */
async function restart() {
  if (hub && hub.exitCode === null) {
    hub.kill();
    await once(hub, 'exit');
  }
  hub = spawn(process.execPath, ['--enable-source-maps', 'dist/main-dev/index.js'], {
    cwd: root,
    env: {
      ZARNFOOD_WINDOW: 'off',
      ZARNFOOD_DATA: join(root, 'dev-data'),
      ...process.env,
      ZARNFOOD_DEV: '1',
      ZARNFOOD_KEEP_KEY: '1',
    },
    stdio: 'inherit',
  });
}

process.on('SIGINT', () => process.exit());
process.on('SIGTERM', () => process.exit());
process.on('exit', () => hub?.kill());
