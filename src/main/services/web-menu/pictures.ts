/*
 * Collects the restaurant's logo and the pictures of the dishes on the menu as base64 text. The
 * references are read from the database after downloadLostPictures has finished, and the files are
 * then read with limited parallelism. A picture that can't be read or shrunk is logged and left
 * out of the map, so it doesn't stop the others.
 */
import { readFile } from 'node:fs/promises';

import { db } from '@main/db';
import { messageOf } from '@main/utils/errors';
import { inParallel } from '@main/utils/in-parallel';
import { type ImageFolder, resolvePhysicalPath } from '@main/utils/media';
import { products, restaurants } from '@shared/db/schema';

import { loggerService } from '../logger.service';
import { isOnTheMenu } from '../menu/on-the-menu';
import { shrinkPicture } from '../pictures.service';
import { downloadLostPictures } from './lost-pictures';

/** Larger picture files are made smaller before the upload. */
const LARGEST_FILE = 150 * 1024;
const AT_ONCE = 4;

/** Pictures in base64. The key is the picture's reference in the database, such as "media://images/products/a.png". */
export type Pictures = Map<string, string>;

export async function readPictures(): Promise<Pictures> {
  await downloadLostPictures();
  const [restaurant] = db.select({ stored: restaurants.logoPath }).from(restaurants).limit(1).all();
  const dishes = db.selectDistinct({ stored: products.imagePath }).from(products).where(isOnTheMenu).all();
  // Without a restaurant row, the spread of undefined adds nothing: the entry has a folder but no
  // reference, and is skipped below. Dishes bring no folder and fall back to 'products'.
  const wanted = [{ ...restaurant, folder: 'logos' as const }, ...dishes];
  const pictures: Pictures = new Map();
  await inParallel(wanted, AT_ONCE, async ({ stored, folder = 'products' }: Wanted) => {
    const picture = stored && (await readPicture(stored, folder));
    if (picture) pictures.set(stored, picture);
  });
  return pictures;
}

interface Wanted {
  stored?: string | null;
  folder?: ImageFolder;
}

async function readPicture(stored: string, folder: ImageFolder): Promise<string | undefined> {
  const file = resolvePhysicalPath(stored);
  if (!file) return undefined; // the picture is a web address, not a file
  try {
    const bytes = await readFile(file);
    // The limit counts raw bytes: a file of 153,600 bytes is kept as it is, one of 153,601 is
    // shrunk.
    return (bytes.length > LARGEST_FILE ? await shrinkPicture(bytes, folder) : bytes).toString('base64');
  } catch (error) {
    loggerService.warn('DigitalMenuSync', `Imagem não enviada ao cardápio digital: ${stored} (${messageOf(error)})`);
    return undefined;
  }
}
