import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { basename, extname } from 'node:path';

import { afterCommit, db, transaction } from '@main/db';
import { announce } from '@main/events';
import { messageOf, Refusal } from '@main/utils/errors';
import { inParallel } from '@main/utils/in-parallel';
import { resolvePhysicalPath, saveImageWithHash } from '@main/utils/media';
import { extraGroupItems, productExtras, products, sentPictures } from '@shared/db/schema';
import { and, eq, inArray } from 'drizzle-orm';

import { loggerService } from '../../logger.service';
import { isAway } from '../../outages';
import { enqueueMenuFor } from '../../sync/sync-queue';
import { bringBackPictures } from '../../web-menu/lost-pictures';

const LONGEST_DOWNLOAD_MS = 20_000;
const AT_ONCE = 6;
const EXTENSIONS = ['.jpg', '.jpeg', '.png', '.gif', '.webp'];

/** A picture of ours, ready to be sent. */
export interface Picture {
  name: string;
  type: 'image/png' | 'image/jpeg';
  bytes: Buffer;
}

/** The code of a refusal: the row has a picture, and its file isn't here. Nobody outside is to lose it for that. */
export const PICTURE_MISSING = 'picture_missing';

/** Undefined where the row has none of ours. One whose file is missing comes back from the web menu, if it is there. */
export async function readPicture(stored: string | null): Promise<Picture | undefined> {
  const file = resolvePhysicalPath(stored);
  if (!file) return undefined;
  try {
    if (!existsSync(file) && !isAway('cardapio')) await bringBackPictures();
    const bytes = await readFile(file);
    // What comes back may be a smaller one, in another format than its name says.
    const type = bytes.toString('latin1', 1, 4) === 'PNG' ? 'image/png' : 'image/jpeg';
    return { name: basename(file), type, bytes };
  } catch (error) {
    const message = `A foto ${basename(file)} não está neste computador: ${messageOf(error)}`;
    throw new Refusal(message, { code: PICTURE_MISSING, cause: error });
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

const PICTURED = [products, extraGroupItems, productExtras];

/**
 * What is shown from its address gets a picture of its own here. One that can't be fetched stays where it is. Answers once
 * all have come.
 */
export async function bringPictures(addresses: string[]): Promise<void> {
  const isShown = ({ imagePath }: (typeof PICTURED)[number]) => inArray(imagePath, addresses);
  const shown = PICTURED.flatMap((table) =>
    db.selectDistinct({ address: table.imagePath }).from(table).where(isShown(table)).all(),
  );
  const kept = await keepPictures(shown.map(({ address }) => address!));
  if (kept.size === 0) return;
  transaction(() => {
    for (const [address, imagePath] of kept) {
      for (const table of PICTURED) db.update(table).set({ imagePath }).where(eq(table.imagePath, address)).run();
    }
    enqueueMenuFor('digital_menu');
    afterCommit(() => announce('menu:updated', null));
  });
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
