// Installs and builds a fresh clone. Later calls only install or build what has changed since.
// Import packages only inside functions that run after installDependencies(): a fresh clone has none.
import { spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';

export const root = fileURLToPath(new URL('..', import.meta.url));

const BUILDS = [
  { name: 'main', config: 'vite.main.config.ts', sources: ['src/main', 'src/shared'] },
  { name: 'renderer', config: 'vite.config.ts', sources: ['src/renderer', 'src/shared'] },
  {
    name: 'zarncomanda',
    config: 'vite.comanda.config.ts',
    sources: ['vite.config.ts', 'src/renderer', 'src/shared'],
  },
];
const COMMON_SOURCES = ['package.json', 'package-lock.json', 'tsconfig.json'];

// npm compiles better-sqlite3 if it can't download a ready binary. Compiling needs Node's headers. If this installation
// of Node includes them, npm uses those, and has nothing to download.
const nodeFolder = resolve(process.execPath, '../..');
if (existsSync(join(nodeFolder, 'include/node/node.h'))) {
  process.env.npm_package_config_node_gyp_nodedir ??= nodeFolder;
}

/**
 * Runs a command in the project's folder and returns its exit code. The command runs in a shell, because npm is a .cmd
 * file on Windows, which can't be started without one.
 */
export function run(command, options = {}) {
  return spawnSync(command, { cwd: root, stdio: 'inherit', shell: true, ...options }).status ?? 1;
}

/** Ends this program when the command fails. */
export function mustRun(command, options) {
  const code = run(command, options);
  if (code !== 0) process.exit(code);
}

export function installDependencies() {
  const [major, minor] = process.versions.node.split('.').map(Number);
  if (major < 20 || major === 21 || (major === 20 && minor < 19) || (major === 22 && minor < 12)) {
    console.error(`O ZarnFood precisa do Node 20.19, 22.12 ou mais novo; este é o ${process.versions.node}.`);
    process.exit(1);
  }
  const installed = readPackages('node_modules/.package-lock.json');
  // `--include=dev`: with NODE_ENV=production, npm would leave out Vite, which builds the program.
  if (!installed) {
    console.log('Instalando as dependências (só na primeira vez, leva alguns minutos)...');
    mustRun('npm ci --include=dev --no-audit --no-fund');
  } else if (!holdsAll(installed, readPackages('package-lock.json'))) {
    console.log('Atualizando as dependências...');
    mustRun('npm install --include=dev --no-audit --no-fund');
  }
  rebuildForThisNode();
}

/** True if `npm start` can run the program as it is, without installing or building anything. */
export function isUpToDate() {
  const installed = readPackages('node_modules/.package-lock.json');
  return (
    installed !== undefined &&
    holdsAll(installed, readPackages('package-lock.json')) &&
    readBuiltAbi() === process.versions.modules &&
    !BUILDS.some(isStale)
  );
}

function readPackages(lockFile) {
  const path = join(root, lockFile);
  return existsSync(path) ? JSON.parse(readFileSync(path, 'utf8')).packages : undefined;
}

/**
 * True if all wanted packages are installed in the right version. Optional ones may be missing, because most of them
 * are binaries for other operating systems.
 */
const holdsAll = (installed, wanted) =>
  Object.entries(wanted).every(
    ([path, { version, optional }]) => path === '' || optional || installed[path]?.version === version,
  );

/** Rebuilds better-sqlite3 after an update of Node: its binary only works with one major version. */
function rebuildForThisNode() {
  const abi = process.versions.modules;
  const builtFor = readBuiltAbi();
  if (builtFor === abi) return;
  // `builtFor` is empty after a fresh install, or while another process is writing the file. In both cases, the binary
  // already fits.
  if (builtFor) mustRun('npm rebuild better-sqlite3');
  writeFileSync(ABI_FILE, abi);
}

const ABI_FILE = join(root, 'node_modules', '.node-abi');
const readBuiltAbi = () => (existsSync(ABI_FILE) ? readFileSync(ABI_FILE, 'utf8') : '');

/** Builds the pages and the back end where their sources have changed since the last time. */
export async function build({ only = BUILDS.map(({ name }) => name) } = {}) {
  const wanted = BUILDS.filter(({ name }) => only.includes(name));
  if (!wanted.some(isStale)) return;

  const release = await lockBuild();
  try {
    // Always builds for production, even in tests, which set NODE_ENV=test: `npm start` later runs the same build.
    process.env.NODE_ENV = 'production';
    const vite = await import('vite');
    for (const part of wanted.filter(isStale)) {
      const { name, config, sources } = part;
      const state = fingerprint([...COMMON_SOURCES, config, ...sources]);
      const target = join(root, 'dist', name);
      // Vite builds into a second folder, which then replaces the first: a running hub never finds half a build.
      await vite.build({
        configFile: join(root, config),
        logLevel: 'warn',
        build: { outDir: `${target}.new`, emptyOutDir: true },
      });
      rmSync(`${target}.stamp`, { force: true });
      await replaceFolder(target, `${target}.new`);
      writeFileSync(`${target}.stamp`, state);
    }
  } finally {
    release();
  }
}

function isStale({ name, config, sources }) {
  const stamp = join(root, 'dist', `${name}.stamp`);
  return !existsSync(stamp) || readFileSync(stamp, 'utf8') !== fingerprint([...COMMON_SOURCES, config, ...sources]);
}

function fingerprint(paths) {
  const lines = [];
  const visit = (path) => {
    const stats = statSync(join(root, path));
    if (stats.isDirectory()) for (const name of readdirSync(join(root, path)).sort()) visit(`${path}/${name}`);
    else if (!/\.test\.tsx?$/.test(path)) lines.push(`${path} ${stats.size} ${stats.mtimeMs}`);
  };
  paths.forEach(visit);
  return lines.join('\n');
}

/** Retries for five seconds: on Windows, a virus scanner or the running hub may lock a file for a moment. */
async function replaceFolder(folder, successor) {
  for (let attempt = 1; ; attempt++) {
    try {
      rmSync(folder, { recursive: true, force: true });
      return renameSync(successor, folder);
    } catch (error) {
      if (attempt === 50) throw error;
      await wait(100);
    }
  }
}

/**
 * Waits until no other process is building, and locks the build: several test files start at the same time, and each
 * wants to build. Returns a function that releases the lock. It is the lock of a SQLite file, which the system releases
 * even if the process is killed.
 */
async function lockBuild() {
  mkdirSync(join(root, 'dist'), { recursive: true });
  const { default: Database } = await import('better-sqlite3');
  const lock = new Database(join(root, 'dist', 'build.lock'), { timeout: 10 * 60_000 });
  lock.exec('BEGIN EXCLUSIVE');
  return () => lock.close();
}

/** Builds a program that isn't part of the hub (stand-ins, sample restaurant, benchmarks) and returns its path. */
export async function buildProgram(source) {
  const vite = await import('vite');
  const outDir = join(root, 'dist', 'tools', source.replace(/\W+/g, '-'));
  await vite.build({
    configFile: join(root, 'vite.main.config.ts'),
    logLevel: 'warn',
    build: {
      ssr: join(root, source),
      outDir,
      rolldownOptions: { output: { entryFileNames: 'index.js', codeSplitting: false } },
    },
  });
  return join(outDir, 'index.js');
}
