import { spawnSync } from 'node:child_process';
import { readdirSync } from 'node:fs';
import { join } from 'node:path';

import { build, buildProgram, installDependencies, root } from './setup.mjs';

installDependencies();
await build();
// One process and one data folder for each file, so that no benchmark slows down another.
for (const file of readdirSync(join(root, 'bench')).sort()) {
  const { status, stdout } = spawnSync(process.execPath, [await buildProgram(`bench/${file}`)], {
    cwd: root,
    encoding: 'utf8',
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  // Prints only the results, not the hub's log: a result line ends with its limit, such as "3x".
  for (const line of stdout.split('\n')) if (/ [\d.]+x$/.test(line)) console.log(line);
  if (status !== 0) process.exitCode = 1;
}
