import { createHash } from 'node:crypto';
import { mkdirSync, statSync } from 'node:fs';
import { dirname, isAbsolute, join, normalize, relative, sep } from 'node:path';

import { writeFileSync } from 'atomically';

import { systemAppDataFolder, userDataFolder } from '../config/paths';

export const IMAGE_FOLDERS = ['products', 'categories', 'logos'] as const;
export type ImageFolder = (typeof IMAGE_FOLDERS)[number];

const PREFIX = 'media://';

/**
 * The file that a stored reference means, whatever form the reference has: media URI, relative path or an older
 * version's absolute path. Empty text where that isn't a media file of the user-data folder.
 */
export function resolvePhysicalPath(stored: string | null | undefined): string {
  if (!stored) return '';
  const reference = withoutPrefix(stored);
  if (isAddress(reference)) return '';
  const path = platformPath(reference);
  const file = isAbsolutePath(path) ? path : join(userDataFolder, path);
  return isMediaFile(file) ? file : '';
}

/** The form in which the database refers to a picture: "media://images/products/<digest>.jpg". */
export function toRelativeMediaUri(path: string | null | undefined): string {
  if (!path) return '';
  const rest = withoutPrefix(path);
  const isRelativeAlready = rest !== path && !isAbsolutePath(rest);
  return isRelativeAlready ? path : PREFIX + toRelativePath(rest).replaceAll('\\', '/');
}

/** A path inside the user-data folder, relative to it. Any other path stays, and never resolves to a file. */
export function toRelativePath(path: string): string {
  const file = platformPath(path);
  return isMediaFile(file) ? relative(userDataFolder, file) : path;
}

/** Keeps a picture under the digest of its bytes, so that the same picture is stored once. Answers its media URI. */
export function saveImageWithHash(bytes: Uint8Array, folder: ImageFolder, extension = '.jpg'): string {
  const digest = createHash('md5').update(bytes).digest('hex');
  const file = join(userDataFolder, 'images', folder, digest + fileExtension(extension));
  // The size tells a picture whose writing was cut short from a whole one.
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

/** Web addresses and data URIs stand in the same columns as files. One letter and a colon are a drive. */
const isAddress = (reference: string): boolean => /^[a-z][a-z\d+.-]+:/i.test(reference);

const isAbsolutePath = (path: string): boolean => isAbsolute(path) || /^[a-z]:/i.test(path);

const platformPath = (path: string): string =>
  normalize(path.replace(/%appdata%/gi, () => systemAppDataFolder()).replace(/[\\/]/g, sep));

/** The files that lie in the user-data folder itself are the hub's own (database, secrets), never pictures. */
function isMediaFile(file: string): boolean {
  if (!isAbsolutePath(file)) return false;
  const inside = relative(userDataFolder, file);
  return inside.includes(sep) && !inside.startsWith(`..${sep}`) && !isAbsolutePath(inside);
}
