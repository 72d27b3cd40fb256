import { existsSync } from 'node:fs';

import { db } from '@main/db';
import { readSetting, writeSetting } from '@main/db/settings';
import { resolvePhysicalPath, writePicture } from '@main/utils/media';
import { products, restaurants } from '@shared/db/schema';
import { recordsOf } from '@shared/utils/json';

import { cloudAccountService } from '../cloud-account.service';
import type { SignInReply } from '../cloud/central-server';
import { isOnTheMenu } from '../menu/on-the-menu';

const LOGO = 'logo';
const keyOf = (id: unknown, name: unknown): string => `${String(id)} ${String(name)}`;

/**
 * Backups hold no pictures: after a restore, those whose files aren't here come back from the web menu, before an upload
 * deletes them there. Fails while it can't be asked for them.
 */
export async function bringBackPictures(): Promise<void> {
  if (!readSetting('backup_lacks_pictures')) return;
  const dishes = db.select().from(products).where(isOnTheMenu).all();
  const wanted = [
    ...dishes.map(({ id, name, imagePath }) => [keyOf(id, name), imagePath] as const),
    ...db
      .select()
      .from(restaurants)
      .all()
      .map(({ logoPath }) => [LOGO, logoPath] as const),
  ];
  const lost = wanted.flatMap(([holder, stored]) => {
    const file = resolvePhysicalPath(stored);
    return file && !existsSync(file) ? { holder, stored, file } : [];
  });
  if (lost.length > 0) {
    const shown = picturesIn(await cloudAccountService.fetchMenu());
    for (const { holder, stored, file } of lost) {
      // Since the backup, somebody may have given the dish another one.
      const base64 = shown.get(stored) ?? shown.get(holder);
      if (base64) writePicture(file, Buffer.from(base64, 'base64'));
    }
  }
  writeSetting('backup_lacks_pictures', false);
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
