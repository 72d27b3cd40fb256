import { spawnSync } from 'node:child_process';
import { readdirSync } from 'node:fs';
import { join } from 'node:path';

import { build, buildProgram, installDependencies, root } from './setup.mjs';

installDependencies();
await build();
// Each file runs by itself, on data of its own.
for (const file of readdirSync(join(root, 'bench')).sort()) {
  const { status, stdout } = spawnSync(process.execPath, [await buildProgram(`bench/${file}`)], {
    cwd: root,
    encoding: 'utf8',
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  // The hub's own start-up lines are left out: a result ends with its bound.
  for (const line of stdout.split('\n')) if (/ [\d.]+x$/.test(line)) console.log(line);
  if (status !== 0) process.exitCode = 1;
}
