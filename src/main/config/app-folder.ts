import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

/** The folder that holds package.json. The built program lies in a folder below it, how deep depends on the build. */
export const appFolder = findAppFolder(dirname(fileURLToPath(import.meta.url)));

function findAppFolder(folder: string): string {
  const parent = dirname(folder);
  return parent === folder || existsSync(join(folder, 'package.json')) ? folder : findAppFolder(parent);
}
