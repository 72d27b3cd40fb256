import { spawnSync } from 'node:child_process';
import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';

import { build, buildProgram, installDependencies, mustRun, root, run } from './setup.mjs';

const REPORT = join(root, 'dist', 'test-report.json');

installDependencies();
await installSystemPackages();
await build();

const checked = run('npm run --silent check');
rmSync(REPORT, { force: true });
const vitest = join(root, 'node_modules', 'vitest', 'vitest.mjs');
const tests = spawnSync(
  process.execPath,
  [
    vitest,
    'run',
    '--maxWorkers=50%',
    '--reporter=default',
    '--reporter=json',
    `--outputFile.json=${REPORT}`,
    ...process.argv.slice(2),
  ],
  { cwd: root, stdio: ['ignore', 'inherit', 'inherit'] },
);
if (checked !== 0) console.error('\nA verificação de tipos e estilo falhou: veja acima.');
console.log(`\n${summary()}`);
process.exit(checked || (tests.status ?? 1));

/** Installs what is missing: Chromium for the browser tests, and udev for the list of serial ports. */
async function installSystemPackages() {
  const { findBrowser } = await import(pathToFileURL(await buildProgram('src/main/shell/browser.ts')).href);
  const missing = [];
  if (!findBrowser()) missing.push('chromium');
  if (process.platform === 'linux' && spawnSync('udevadm', ['--version']).error) missing.push('udev');
  if (missing.length === 0) return;

  const canInstall = process.getuid?.() === 0 && !spawnSync('apt-get', ['--version']).error;
  if (canInstall) {
    const options = {
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
      stdio: ['ignore', 'inherit', 'inherit'],
    };
    mustRun('apt-get update -q', options);
    mustRun(`apt-get install -q -y --no-install-recommends ${missing.join(' ')}`, options);
  } else if (missing.includes('chromium')) {
    console.error('Os testes precisam do Chrome, do Edge ou do Chromium: instale um deles e tente de novo.');
    process.exit(1);
  }
}

function summary() {
  const { numPassedTests, numFailedTests, testResults } = JSON.parse(readFileSync(REPORT, 'utf8'));
  // A test file that couldn't be loaded has no failed tests, so the file itself counts as one.
  const brokenFiles = testResults.filter(
    ({ status, assertionResults }) =>
      status === 'failed' && !assertionResults.some((result) => result.status === 'failed'),
  );
  const failed = numFailedTests + brokenFiles.length;
  // The report doesn't contain errors that were thrown outside of the tests. They also make the run fail.
  const wasErrorThrown = tests.status !== 0 && failed === 0;
  return `${numPassedTests} passed, ${failed} failed${wasErrorThrown ? ', but an error was thrown outside of the tests: see above' : ''}`;
}
