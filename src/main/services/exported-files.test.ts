import { mkdtempSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

import { userDataFolder } from '@main/config/paths';
import { expect, test } from 'vitest';

import { writeExport } from './exported-files';

async function* untilTheDiskIsFull() {
  yield 'half a file';
  throw Object.assign(new Error('no space left on device'), { code: 'ENOSPC' });
}

test('an export that fails halfway keeps the earlier file unchanged and leaves no temporary file', async () => {
  const folder = mkdtempSync(join(userDataFolder, 'exports-'));
  const file = join(folder, 'Área de José', 'DRE.html');
  await writeExport(file, 'whole');
  await expect(writeExport(file, untilTheDiskIsFull())).rejects.toThrow('no space');
  expect(readFileSync(file, 'utf8')).toBe('whole');
  expect(readdirSync(join(folder, 'Área de José'))).toEqual(['DRE.html']);
});
