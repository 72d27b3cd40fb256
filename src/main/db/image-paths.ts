import { existsSync, readFileSync, statSync, unlinkSync } from 'node:fs';
import { basename, extname, join } from 'node:path';

import { userDataFolder } from '../config/paths';
import { messageOf } from '../utils/errors';
import {
  type ImageFolder,
  resolvePhysicalPath,
  saveImageWithHash,
  toRelativeMediaUri,
  toRelativePath,
} from '../utils/media';
import { sqlite } from './connection';
import { readSetting, writeSetting } from './settings';
import { transaction } from './transaction';

interface Place {
  table: string;
  column: string;
}

const PICTURES: (Place & { folder: ImageFolder })[] = [
  { table: 'products', column: 'image_path', folder: 'products' },
  { table: 'categories', column: 'image_path', folder: 'categories' },
  { table: 'extra_group_items', column: 'image_path', folder: 'products' },
  { table: 'product_extras', column: 'image_path', folder: 'products' },
  { table: 'restaurants', column: 'logo_path', folder: 'logos' },
];
const MESSAGE_MEDIA: Place = { table: 'messages', column: 'media_path' };
const MENU_PHOTOS = 'ai_menu_images';

const STORED_PICTURE = /^[0-9a-f]{32}\.[a-z0-9]+$/i;
const PICTURE_EXTENSIONS = ['', '.jpg', '.jpeg', '.png', '.gif', '.webp', '.bmp', '.avif', '.svg', '.jfif'];

/**
 * Makes stored file paths relative, because absolute ones break when the data folder moves. Also merges duplicate
 * images.
 */
export function migrateAbsolutePathsToRelative(): void {
  console.log('[DB] --- INICIANDO MIGRAÇÃO DE CAMINHOS ABSOLUTOS PARA RELATIVOS ---');
  try {
    for (const place of PICTURES) makeRelative(place, toRelativeMediaUri);
    makeRelative(MESSAGE_MEDIA, toRelativePath);
    makeMenuPhotosRelative();
    migrateImagesToHashDeduplication();
    console.log('[DB] SUCESSO: Migração de caminhos para formato relativo concluída.');
  } catch (error) {
    // Only logged, because the program must start in any case.
    console.error('[DB] ERRO na migração de caminhos para relativo:', messageOf(error));
  }
}

/** Renames each menu picture and the logo to a hash of its content, so that equal pictures are stored only once. */
export function migrateImagesToHashDeduplication(): void {
  let replacedFiles: string[];
  try {
    replacedFiles = transaction(() => PICTURES.flatMap(moveIntoStore));
  } catch (error) {
    console.error('[DB] Erro ao desduplicar/migrar imagens:', messageOf(error));
    return;
  }
  // The old files are deleted after the commit: until then, the stored paths still point at them.
  if (replacedFiles.length > 0) removeUnused(new Set(replacedFiles));
}

function makeRelative({ table, column }: Place, convert: (path: string) => string): void {
  transaction(() => {
    const update = sqlite.prepare(`UPDATE ${table} SET ${column} = ? WHERE id = ?`);
    const maybeAbsolute = `${column} LIKE '%:%' OR ${column} LIKE '/%'`;
    for (const { id, path } of readPaths({ table, column }, maybeAbsolute)) {
      const relative = convertFile(path, convert);
      if (relative !== path) update.run(relative, id);
    }
  });
}

function makeMenuPhotosRelative(): void {
  try {
    const photos = readSetting(MENU_PHOTOS);
    const relative = photos.map((photo) => convertFile(photo, toRelativePath));
    if (relative.some((photo, index) => photo !== photos[index])) writeSetting(MENU_PHOTOS, relative);
  } catch (error) {
    console.error('[DB] Erro ao migrar ai_menu_images:', error);
  }
}

/** Returns `convert(path)` for a file in the data folder. Web addresses and paths of other files stay unchanged. */
const convertFile = (path: string, convert: (path: string) => string): string =>
  resolvePhysicalPath(path) ? convert(path) : path;

/**
 * Copies the pictures of one database table to files named by content hash, and updates the rows. Returns the replaced
 * files.
 */
function moveIntoStore({ table, column, folder }: (typeof PICTURES)[number]): string[] {
  const update = sqlite.prepare(`UPDATE ${table} SET ${column} = ? WHERE id = ?`);
  const replaced: string[] = [];
  for (const { id, path } of readPaths({ table, column }, `${column} <> ''`)) {
    const file = resolvePhysicalPath(path);
    const reference = file && copyToImageStore(file, folder);
    if (!reference || reference === path) continue;
    update.run(reference, id);
    if (!isSameFile(file, resolvePhysicalPath(reference))) replaced.push(file);
  }
  return replaced;
}

function copyToImageStore(file: string, folder: ImageFolder): string {
  const inStore = join(userDataFolder, 'images', folder, basename(file));
  if (STORED_PICTURE.test(basename(file)) && existsSync(inStore)) return toRelativeMediaUri(inStore);

  const extension = extname(file).toLowerCase();
  if (!PICTURE_EXTENSIONS.includes(extension) || !statSync(file, { throwIfNoEntry: false })?.isFile()) return '';
  try {
    return saveImageWithHash(readFileSync(file), folder, extension === '.jpeg' ? '.jpg' : extension);
  } catch {
    return '';
  }
}

function removeUnused(files: Set<string>): void {
  const messages = readPaths(MESSAGE_MEDIA, `${MESSAGE_MEDIA.column} <> ''`);
  const pictures = PICTURES.flatMap((place) => readPaths(place, `${place.column} <> ''`));
  const used = new Set([...messages, ...pictures].map(({ path }) => basename(resolvePhysicalPath(path)).toLowerCase()));
  const inSettings = sqlite.prepare('SELECT 1 FROM settings WHERE instr(value, ?)');
  for (const file of files) {
    if (used.has(basename(file).toLowerCase()) || inSettings.get(basename(file))) continue;
    try {
      unlinkSync(file);
    } catch {
      // An unused file that can't be deleted does no harm.
    }
  }
}

const readPaths = ({ table, column }: Place, condition: string): { id: number; path: string }[] =>
  sqlite.prepare(`SELECT id, ${column} AS path FROM ${table} WHERE ${condition}`).all() as {
    id: number;
    path: string;
  }[];

const isSameFile = (one: string, other: string): boolean => one.toLowerCase() === other.toLowerCase();
