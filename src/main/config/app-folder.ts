import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

/**
 * The folder that holds package.json. It is searched upwards from this file, because the built program may lie in any
 * folder below it.
 */
export const appFolder = findAppFolder(dirname(fileURLToPath(import.meta.url)));

function findAppFolder(folder: string): string {
  const parent = dirname(folder);
  return parent === folder || existsSync(join(folder, 'package.json')) ? folder : findAppFolder(parent);
}
