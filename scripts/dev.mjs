import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';

import { installDependencies, root } from './setup.mjs';

installDependencies();
const vite = await import('vite');

// Vite serves the pages and reloads them after a change. The hub fetches them from Vite and passes them on at its own
// address, because only pages from that address may call the back end.
const pages = await vite.createServer({
  configFile: join(root, 'vite.config.ts'),
  server: { ws: { clientPort: 5183 } },
});
await pages.listen();

let hub;
let restarting = Promise.resolve();

// The back end is built into a folder of its own, because `npm start` may be running the program in dist/main.
const backEnd = await vite.build({
  configFile: join(root, 'vite.main.config.ts'),
  logLevel: 'warn',
  build: { outDir: 'dist/main-dev', watch: {} },
});
backEnd.on('event', (event) => {
  if (event.code === 'ERROR') console.error(event.error.message);
  if (event.code === 'BUNDLE_END') restarting = restarting.then(restart);
});

/**
 * Restarts the back end. ZARNFOOD_KEEP_KEY makes it use the same port and the same secret key again, so that open pages
 * reconnect by themselves.
 */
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
