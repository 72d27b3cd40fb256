import { existsSync, readdirSync, readFileSync, truncateSync } from 'node:fs';
import { join } from 'node:path';

import { userDataFolder } from '@main/config/paths';
import { expect, test } from 'vitest';

import { resolvePhysicalPath, saveImageWithHash, toRelativeMediaUri, toRelativePath } from './media';

const picture = join(userDataFolder, 'images', 'products', 'a b.jpg');

test.each([
  ['media://images/products/a b.jpg', picture],
  ['images\\products\\a b.jpg', picture], // a path with backslashes, as Windows stores it
  [picture, picture],
  [`media://${picture}`, picture],
  ['', ''],
  ['media://images/../../elsewhere/a.jpg', ''],
  ['/etc/hosts', ''],
  ['C:\\Windows\\win.ini', ''],
  ['https://example.com/a.jpg', ''],
  ['data:image/png;base64,AAAA', ''],
  ['media://secrets.json', ''], // files directly in the data folder are never pictures
  ['media://images/../secrets.json', ''],
])(
  'a stored picture path resolves to a file only if that file is inside the picture folders: %s resolves to "%s"',
  (stored, file) => {
    expect(resolvePhysicalPath(stored)).toBe(file);
  },
);

test('a picture’s absolute path becomes a media:// address, and a sound file’s becomes relative to the data folder', () => {
  expect(toRelativeMediaUri(picture)).toBe('media://images/products/a b.jpg');
  expect(toRelativeMediaUri(`media://${picture}`)).toBe('media://images/products/a b.jpg');
  expect(toRelativePath(join(userDataFolder, 'media', 'a.ogg'))).toBe(join('media', 'a.ogg'));
});

test('a picture’s address that already begins with "media://images/" stays unchanged when it is converted for the database', () => {
  expect(toRelativeMediaUri('media://images/logos/a.png')).toBe('media://images/logos/a.png');
});

test('a file outside the picture folders can’t be used as a picture', () => {
  expect(resolvePhysicalPath(toRelativeMediaUri('/etc/hosts'))).toBe('');
});

test('a picture that is saved twice is stored in one file', () => {
  const uri = saveImageWithHash(Buffer.from('a picture'), 'products', 'png');
  expect(uri).toMatch(/^media:\/\/images\/products\/[0-9a-f]{32}\.png$/);
  expect(saveImageWithHash(Buffer.from('a picture'), 'products', '.png')).toBe(uri);
  expect(readdirSync(join(userDataFolder, 'images', 'products'))).toHaveLength(1);
});

test('saving a picture again repairs an incomplete file of that picture', () => {
  const bytes = Buffer.from('a picture');
  const file = resolvePhysicalPath(saveImageWithHash(bytes, 'products', 'png'));
  truncateSync(file, 3);
  saveImageWithHash(bytes, 'products', 'png');
  expect(readFileSync(file)).toEqual(bytes);
});

test.each([
  ['.JPEG', '.JPEG'],
  ['.jpeg2', '.jpg'],
  ['', '.jpg'],
  ['/../x', '.jpg'],
])(
  'a picture is saved with its own file extension, or with .jpg if that extension is invalid: "%s" becomes "%s"',
  (given, stored) => {
    const file = resolvePhysicalPath(saveImageWithHash(Buffer.from(given), 'logos', given));
    expect(file.slice(file.lastIndexOf('.'))).toBe(stored);
    expect(existsSync(file)).toBe(true);
  },
);
