import { createHash } from 'node:crypto';
import { mkdirSync, statSync } from 'node:fs';
import { dirname, isAbsolute, join, normalize, relative, sep } from 'node:path';

import { writeFileSync } from 'atomically';

import { systemAppDataFolder, userDataFolder } from '../config/paths';

export const IMAGE_FOLDERS = ['products', 'categories', 'logos'] as const;
export type ImageFolder = (typeof IMAGE_FOLDERS)[number];

const PREFIX = 'media://';

export function resolvePhysicalPath(stored: string | null | undefined): string {
  if (!stored) return '';
  const reference = withoutPrefix(stored);
  if (isAddress(reference)) return '';
  const path = platformPath(reference);
  const file = isAbsolutePath(path) ? path : join(userDataFolder, path);
  return isMediaFile(file) ? file : '';
}

/** Returns the reference under which the database stores a picture, such as "media://images/products/<hash>.jpg". */
export function toRelativeMediaUri(path: string | null | undefined): string {
  if (!path) return '';
  const rest = withoutPrefix(path);
  const isRelativeAlready = rest !== path && !isAbsolutePath(rest);
  return isRelativeAlready ? path : PREFIX + toRelativePath(rest).replaceAll('\\', '/');
}

/** Returns a media file's path relative to the data folder. Any other path is returned unchanged. */
export function toRelativePath(path: string): string {
  const file = platformPath(path);
  return isMediaFile(file) ? relative(userDataFolder, file) : path;
}

/** The file is named after a hash of its content, so that equal pictures are stored once. */
export function saveImageWithHash(bytes: Uint8Array, folder: ImageFolder, extension = '.jpg'): string {
  const digest = createHash('md5').update(bytes).digest('hex');
  const file = join(userDataFolder, 'images', folder, digest + fileExtension(extension));
  // An existing file is kept only if its size is right, because an earlier write may have been interrupted.
  if (statSync(file, { throwIfNoEntry: false })?.size !== bytes.length) writePicture(file, bytes);
  return toRelativeMediaUri(file);
}

export function writePicture(file: string, bytes: Uint8Array): void {
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, Buffer.from(bytes));
}

function fileExtension(given: string): string {
  const extension = given.startsWith('.') ? given : `.${given}`;
  return /^\.[a-z0-9]{1,4}$/i.test(extension) ? extension : '.jpg';
}

const withoutPrefix = (stored: string): string => (stored.startsWith(PREFIX) ? stored.slice(PREFIX.length) : stored);

/** True for web addresses and data URIs. At least two letters must stand before the colon, because `C:` is a drive. */
const isAddress = (reference: string): boolean => /^[a-z][a-z\d+.-]+:/i.test(reference);

const isAbsolutePath = (path: string): boolean => isAbsolute(path) || /^[a-z]:/i.test(path);

const platformPath = (path: string): string =>
  normalize(path.replace(/%appdata%/gi, () => systemAppDataFolder()).replace(/[\\/]/g, sep));

/** The data folder itself holds the database and the secrets, so only files in its subfolders count as media. */
function isMediaFile(file: string): boolean {
  if (!isAbsolutePath(file)) return false;
  const inside = relative(userDataFolder, file);
  return inside.includes(sep) && !inside.startsWith(`..${sep}`) && !isAbsolutePath(inside);
}
