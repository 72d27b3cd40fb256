import { readFile } from 'node:fs/promises';
import { basename, extname } from 'node:path';

import { db } from '@main/db';
import { messageOf } from '@main/utils/errors';
import { inParallel } from '@main/utils/in-parallel';
import { resolvePhysicalPath, saveImageWithHash } from '@main/utils/media';
import { sentPictures } from '@shared/db/schema';
import { and, eq } from 'drizzle-orm';

import { loggerService } from '../../logger.service';

const LONGEST_DOWNLOAD_MS = 20_000;
const AT_ONCE = 6;
const EXTENSIONS = ['.jpg', '.jpeg', '.png', '.gif', '.webp'];

/** A picture of ours, ready to be sent. */
export interface Picture {
  name: string;
  type: 'image/png' | 'image/jpeg';
  bytes: Buffer;
}

/** Undefined where the row has none, or its file is gone. */
export async function readPicture(stored: string | null): Promise<Picture | undefined> {
  const file = resolvePhysicalPath(stored);
  if (!file) return undefined;
  try {
    const type = extname(file).toLowerCase() === '.png' ? 'image/png' : 'image/jpeg';
    return { name: basename(file), type, bytes: await readFile(file) };
  } catch {
    return undefined;
  }
}

/** Where a store at a marketplace keeps a picture that was sent before. */
export const addressOf = (store: string, picture: string): string | undefined =>
  db
    .select()
    .from(sentPictures)
    .where(and(eq(sentPictures.store, store), eq(sentPictures.picture, picture)))
    .get()?.address;

export const keepAddress = (store: string, picture: string, address: string): void =>
  void db.insert(sentPictures).values({ store, picture, address }).onConflictDoNothing().run();

/** Takes in the pictures of a marketplace's menu: the stored reference by the address. What can't be fetched is missing. */
export async function keepPictures(addresses: string[]): Promise<Map<string, string>> {
  const kept = new Map<string, string>();
  const reachable = new Set(addresses.filter((address) => /^https?:\/\//i.test(address)));
  await inParallel(reachable, AT_ONCE, async (address) => {
    const reference = await keepPicture(address);
    if (reference) kept.set(address, reference);
  });
  return kept;
}

async function keepPicture(address: string): Promise<string | undefined> {
  try {
    const response = await fetch(address, { signal: AbortSignal.timeout(LONGEST_DOWNLOAD_MS) });
    if (!response.ok) return undefined;
    const extension = extname(new URL(address).pathname);
    const bytes = new Uint8Array(await response.arrayBuffer());
    return saveImageWithHash(bytes, 'products', EXTENSIONS.includes(extension.toLowerCase()) ? extension : '.jpg');
  } catch (error) {
    loggerService.warn('Catalog', `Falha ao baixar imagem localmente: ${address} (${messageOf(error)})`);
    return undefined;
  }
}
