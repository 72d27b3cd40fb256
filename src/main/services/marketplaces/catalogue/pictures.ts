import { readFile } from 'node:fs/promises';
import { basename, extname } from 'node:path';

import { afterCommit, db, transaction } from '@main/db';
import { announce } from '@main/events';
import { messageOf } from '@main/utils/errors';
import { inParallel } from '@main/utils/in-parallel';
import { resolvePhysicalPath, saveImageWithHash } from '@main/utils/media';
import { extraGroupItems, productExtras, products, sentPictures } from '@shared/db/schema';
import { and, eq, like } from 'drizzle-orm';

import { loggerService } from '../../logger.service';
import { enqueueMenuFor } from '../../sync/sync-queue';

const LONGEST_DOWNLOAD_MS = 20_000;
const AT_ONCE = 6;
const EXTENSIONS = ['.jpg', '.jpeg', '.png', '.gif', '.webp'];

/** A stored photo, read from its file to be uploaded. */
export interface Picture {
  name: string;
  type: 'image/png' | 'image/jpeg';
  bytes: Buffer;
}

export async function readPicture(stored: string | null): Promise<Picture | undefined> {
  const file = resolvePhysicalPath(stored);
  if (!file) return undefined;
  try {
    const bytes = await readFile(file);
    // Detects the format by the first bytes, not by the extension, which may be wrong for photos from the web menu.
    return { name: basename(file), type: bytes.toString('latin1', 1, 4) === 'PNG' ? 'image/png' : 'image/jpeg', bytes };
  } catch {
    return undefined;
  }
}

/** The photo's URL at a marketplace. Undefined if the photo was never uploaded for this store. */
export const addressOf = (store: string, picture: string): string | undefined =>
  db
    .select()
    .from(sentPictures)
    .where(and(eq(sentPictures.store, store), eq(sentPictures.picture, picture)))
    .get()?.address;

/** Whether the photo at this URL of a marketplace was uploaded from ZarnFood. */
export const isSentPicture = (address: string): boolean =>
  db.select().from(sentPictures).where(eq(sentPictures.address, address)).get() !== undefined;

export const keepAddress = (store: string, picture: string, address: string): void =>
  void db.insert(sentPictures).values({ store, picture, address }).onConflictDoNothing().run();

/** Downloads and stores photos. Returns the stored name for each URL. Photos that can't be downloaded are left out. */
export async function keepPictures(addresses: string[]): Promise<Map<string, string>> {
  const kept = new Map<string, string>();
  const reachable = new Set(addresses.filter((address) => /^https?:\/\//i.test(address)));
  await inParallel(reachable, AT_ONCE, async (address) => {
    const reference = await keepPicture(address);
    if (reference) kept.set(address, reference);
  });
  return kept;
}

const PICTURED = [products, extraGroupItems, productExtras];

/**
 * Downloads photos that ZarnFood's menu still links to by web address, and stores local copies. Failed downloads are
 * retried at the next call.
 */
export async function bringPictures(addresses = findAddresses()): Promise<void> {
  const kept = await keepPictures(addresses);
  if (kept.size === 0) return;
  transaction(() => {
    for (const [address, imagePath] of kept) {
      for (const table of PICTURED) db.update(table).set({ imagePath }).where(eq(table.imagePath, address)).run();
    }
    enqueueMenuFor('digital_menu');
    afterCommit(() => announce('menu:updated', null));
  });
}

const findAddresses = (): string[] =>
  PICTURED.flatMap((table) =>
    db.selectDistinct({ address: table.imagePath }).from(table).where(like(table.imagePath, 'http%')).all(),
  ).flatMap(({ address }) => address ?? []);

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
