import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

/**
 * The folder that contains package.json. The search starts at this file and goes up, because the build may put this
 * file into any subfolder.
 */
export const appFolder = findAppFolder(dirname(fileURLToPath(import.meta.url)));

function findAppFolder(folder: string): string {
  const parent = dirname(folder);
  return parent === folder || existsSync(join(folder, 'package.json')) ? folder : findAppFolder(parent);
}
