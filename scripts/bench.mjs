import { spawnSync } from 'node:child_process';
import { readdirSync } from 'node:fs';
import { join } from 'node:path';

import { build, buildProgram, installDependencies, root } from './setup.mjs';

installDependencies();
await build();
// Names, figures with their times, bounds. Each file runs by itself: they use the same ports and variables.
for (const file of readdirSync(join(root, 'bench'))) {
  const { status } = spawnSync(process.execPath, [await buildProgram(`bench/${file}`)], {
    cwd: root,
    stdio: 'inherit',
  });
  if (status !== 0) process.exitCode = 1;
}
