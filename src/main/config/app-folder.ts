import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

/** The folder that holds package.json, wherever below it this was built to. */
export const appFolder = findAppFolder(dirname(fileURLToPath(import.meta.url)));

function findAppFolder(folder: string): string {
  const parent = dirname(folder);
  return parent === folder || existsSync(join(folder, 'package.json')) ? folder : findAppFolder(parent);
}
