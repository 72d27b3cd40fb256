import { existsSync } from 'node:fs';

import { db } from '@main/db';
import { resolvePhysicalPath, writePicture } from '@main/utils/media';
import { products, restaurants, sentPictures } from '@shared/db/schema';
import { recordsOf } from '@shared/utils/json';
import { and, eq } from 'drizzle-orm';

import { cloudAccountService } from '../cloud-account.service';
import type { SignInReply } from '../cloud/central-server';

const isAtWebMenu = eq(sentPictures.store, 'cardapio');

/** To be called once they were uploaded: from then on the web menu has them, whatever happens to the files here. */
export function noteUploaded(pictures: Iterable<string>): void {
  const rows = [...pictures].map((picture) => ({ store: 'cardapio', picture, address: picture }));
  if (rows.length > 0) db.insert(sentPictures).values(rows).onConflictDoNothing().run();
}

const findLost = (): string[] =>
  db
    .select({ picture: sentPictures.picture })
    .from(sentPictures)
    .where(isAtWebMenu)
    .all()
    .flatMap(({ picture }) => (existsSync(resolvePhysicalPath(picture)) ? [] : picture));

let underWay: Promise<void> | undefined;

/**
 * Backups hold no pictures: those that the web menu has, and whose files aren't here, come back from there. Fails while
 * it can't be asked for them.
 */
export async function bringBackPictures(): Promise<void> {
  if (findLost().length === 0) return;
  underWay ??= bringBack().finally(() => (underWay = undefined));
  await underWay;
}

async function bringBack(): Promise<void> {
  const shown = picturesIn(await cloudAccountService.fetchMenu());
  for (const picture of findLost()) {
    // Since the backup, somebody may have given the dish another one.
    const base64 = shown.get(picture) ?? shown.get(holderOf(picture));
    if (base64) writePicture(resolvePhysicalPath(picture), Buffer.from(base64, 'base64'));
    else
      db.delete(sentPictures)
        .where(and(isAtWebMenu, eq(sentPictures.picture, picture)))
        .run();
  }
}

/** By the reference under which each was uploaded, and by whose it is. */
function picturesIn({ digitalMenuConfig, digitalMenuCategories }: SignInReply): Map<unknown, string> {
  const dishes = recordsOf(digitalMenuCategories).flatMap((category) => recordsOf(category.products));
  const pictures = [
    ...dishes.map((dish) => [dish.imageUrl, keyOf(dish.localId, dish.name), dish.imageBase64]),
    ...recordsOf([digitalMenuConfig]).map((restaurant) => [restaurant.logoUrl, LOGO, restaurant.logoBase64]),
  ];
  return new Map(
    pictures.flatMap(([reference, holder, base64]) =>
      typeof base64 === 'string' && base64 ? [[reference, base64] as const, [holder, base64] as const] : [],
    ),
  );
}

const LOGO = 'logo';
const keyOf = (id: unknown, name: unknown): string => `${String(id)} ${String(name)}`;

function holderOf(picture: string): string | undefined {
  const dish = db.select().from(products).where(eq(products.imagePath, picture)).get();
  if (dish) return keyOf(dish.id, dish.name);
  return db.select().from(restaurants).where(eq(restaurants.logoPath, picture)).get() && LOGO;
}
