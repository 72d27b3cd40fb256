import { readFile } from 'node:fs/promises';

import { db } from '@main/db';
import { messageOf } from '@main/utils/errors';
import { inParallel } from '@main/utils/in-parallel';
import { type ImageFolder, resolvePhysicalPath } from '@main/utils/media';
import { products, restaurants } from '@shared/db/schema';

import { loggerService } from '../logger.service';
import { isOnTheMenu } from '../menu/on-the-menu';
import { shrinkPicture } from '../pictures.service';
import { bringBackPictures } from './lost-pictures';

/** Larger ones are sent in a smaller size. */
const LARGEST_FILE = 150 * 1024;
const AT_ONCE = 4;

/** Pictures in base64, by the references under which they are stored. */
export type Pictures = Map<string, string>;

/** All that the web menu shows. One that can't be read is missing; after a restore, lost ones come back first. */
export async function readPictures(): Promise<Pictures> {
  await bringBackPictures();
  const [restaurant] = db.select({ stored: restaurants.logoPath }).from(restaurants).limit(1).all();
  const dishes = db.selectDistinct({ stored: products.imagePath }).from(products).where(isOnTheMenu).all();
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
  if (!file) return undefined; // somewhere on the web
  try {
    const bytes = await readFile(file);
    return (bytes.length > LARGEST_FILE ? await shrinkPicture(bytes, folder) : bytes).toString('base64');
  } catch (error) {
    loggerService.warn('DigitalMenuSync', `Imagem não enviada ao cardápio digital: ${stored} (${messageOf(error)})`);
    return undefined;
  }
}
