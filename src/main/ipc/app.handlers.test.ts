/*
 * Tests picture uploads by calling the registered handler with an imitation window, whose file
 * dialog returns a prepared file at once. The pictures are really converted and written, and the
 * tests find them again through the returned media address.
 */
import { readFileSync } from 'node:fs';

import type { CallingWindow, ChosenFile } from '@main/shell/window';
import { resolvePhysicalPath } from '@main/utils/media';
import sharp from 'sharp';
import { expect, test } from 'vitest';

import { registerAppHandlers } from './app.handlers';
import { NOBODY } from './caller';
import { getWindowHandler } from './register';

registerAppHandlers();

/**
 * Gets the handler directly, because the caller needs a window that the test controls. A `file` of
 * null stands for a cancelled dialog.
 */
const upload = (folder: string, file: ChosenFile | null) => {
  const window: CallingWindow = { send: () => {}, chooseFile: async () => file, chooseFiles: async () => [] };
  return getWindowHandler('app:uploadImage')!({ ...NOBODY, window }, folder) as Promise<string | null>;
};

const picture = (width: number, height: number) =>
  sharp({ create: { width, height, channels: 4, background: 'transparent' } })
    .png()
    .toBuffer();

// Products are brought to a full square. Logos keep their proportions: 400 x 100 stays as it is,
// and 1000 x 100 is halved to 500 x 50.
test.each([
  ['products', 1000, 500, 512, 512],
  ['logos', 400, 100, 400, 100],
  ['logos', 1000, 100, 500, 50],
])(
  'an uploaded picture is stored as a JPEG of at most 512 x 512 pixels: in the folder %s, %i x %i becomes %i x %i',
  async (folder, width, height, ...stored) => {
    const file = { name: 'a.PNG', bytes: await picture(width, height) };
    const uri = await upload(folder, file);
    expect(uri).toMatch(new RegExp(`^media://images/${folder}/[0-9a-f]{32}\\.jpg$`));
    // Uploading the same picture again must give the same address, so the file name can't be
    // random.
    expect(await upload(folder, file)).toBe(uri);

    const kept = sharp(resolvePhysicalPath(uri));
    expect(await kept.metadata()).toMatchObject({ format: 'jpeg', width: stored[0], height: stored[1] });
    const { channels } = await kept.stats();
    expect(channels[0]?.min).toBe(255); // transparent pixels become white, not black
  },
);

const bytes = Buffer.from('not really a picture');

test('an uploaded picture that can’t be converted to JPEG is stored unchanged', async () => {
  const uri = await upload('products', { name: 'a.PNG', bytes });
  expect(uri).toMatch(/\.PNG$/);
  expect(readFileSync(resolvePhysicalPath(uri))).toEqual(bytes);
});

test('a file that isn’t a picture can’t be uploaded', async () => {
  await expect(upload('products', { name: 'page.html', bytes })).rejects.toThrow('Escolha um arquivo de imagem');
});

test('uploading a picture returns null if the user chooses no file', async () => {
  expect(await upload('products', null)).toBeNull();
});

test('an upload to a folder that isn’t for pictures is refused', async () => {
  // The dialog would return null here, which is no error, so the exception must come from the
  // check of the folder.
  await expect(upload('../logs', null)).rejects.toThrow('Pasta de imagens inválida');
});
