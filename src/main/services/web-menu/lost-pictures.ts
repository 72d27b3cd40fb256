/*
 * Puts picture files back on disk from the cloud's copy of the menu. The setting
 * `backup_lacks_pictures` controls both exported functions: they do nothing unless it is set, and
 * clear it when they have finished. One fetches the menu itself, the other uses a menu that its
 * caller already has. A picture counts as lost if the database names a file that doesn't exist.
 */
import { existsSync } from 'node:fs';

import { db } from '@main/db';
import { readSetting, writeSetting } from '@main/db/settings';
import { isRefusal } from '@main/utils/errors';
import { resolvePhysicalPath, writePicture } from '@main/utils/media';
import { products, restaurants } from '@shared/db/schema';
import { recordsOf } from '@shared/utils/json';

import { cloudAccountService, SIGN_IN_FIRST } from '../cloud-account.service';
import type { SignInReply } from '../cloud/central-server';
import { isOnTheMenu } from '../menu/on-the-menu';
import { notificationsService } from '../notification.service';

const LOGO = 'logo';
/**
 * Joins id and name, so a dish gets no picture from another dish that merely has the same id.
 * `String` makes the database's number 12 equal to the cloud's text "12".
 */
const keyOf = (id: unknown, name: unknown): string => `${String(id)} ${String(name)}`;

/**
 * Downloads the pictures that are missing after a backup was restored. Call this before uploading the menu, which would
 * delete these pictures online.
 */
export async function downloadLostPictures(): Promise<void> {
  if (!readSetting('backup_lacks_pictures')) return;
  try {
    // The menu is fetched only if a file is missing. If the fetch fails, the setting stays set and
    // the next call tries again.
    if (findLost().length > 0) storeLostPictures(await cloudAccountService.fetchMenu());
    writeSetting('backup_lacks_pictures', false);
  } catch (error) {
    // Only a missing sign-in is brought to the staff's attention. Every error is thrown again, so
    // that the caller doesn't go on to upload the menu.
    if (isRefusal(error, SIGN_IN_FIRST) && !areStaffNotified) {
      areStaffNotified = true;
      notificationsService.notifyOfMenu(MENU_OUTDATED, [error.message]);
    }
    throw error;
  }
}

const MENU_OUTDATED = 'O cardápio digital está desatualizado';
/**
 * Kept in memory and never reset, so staff are notified at most once while the app runs.
 */
let areStaffNotified = false;

/**
 * After a backup without pictures has been restored, gets the missing pictures back from `menu`, the cloud's copy of
 * the restaurant's menu.
 */
export function storeLostPictures(menu: SignInReply): void {
  // A reply without categories leaves the setting as it is, so a later menu can still supply the
  // pictures.
  if (!readSetting('backup_lacks_pictures') || !menu.digitalMenuCategories) return;
  const shown = picturesByPathAndHolder(menu);
  for (const { holder, stored, file } of findLost()) {
    // The stored path is tried first. The holder, which is a dish's id and name or the logo, helps
    // if the cloud knows the picture by another path.
    const base64 = shown.get(stored) ?? shown.get(holder);
    if (base64) writePicture(file, Buffer.from(base64, 'base64'));
  }
  writeSetting('backup_lacks_pictures', false);
}

function findLost() {
  const [restaurant] = db.select().from(restaurants).all();
  const dishes = db.select().from(products).where(isOnTheMenu).all();
  const wanted = dishes.map(({ id, name, imagePath }) => ({ holder: keyOf(id, name), stored: imagePath }));
  return [...wanted, { holder: LOGO, stored: restaurant?.logoPath }].flatMap((picture) => {
    // Drops entries whose path doesn't resolve to a file as well as those whose file is still
    // there.
    const file = resolvePhysicalPath(picture.stored);
    return file && !existsSync(file) ? { ...picture, file } : [];
  });
}

function picturesByPathAndHolder({ digitalMenuConfig, digitalMenuCategories }: SignInReply): Map<unknown, string> {
  const dishes = recordsOf(digitalMenuCategories).flatMap((category) => recordsOf(category.products));
  const pictures = [
    ...dishes.map((dish) => [dish.imageUrl, keyOf(dish.localId, dish.name), dish.imageBase64]),
    ...recordsOf([digitalMenuConfig]).map((restaurant) => [restaurant.logoUrl, LOGO, restaurant.logoBase64]),
  ];
  // Enters each picture under two keys, its path and its holder, and skips entries without image
  // data.
  return new Map(
    pictures.flatMap(([reference, holder, base64]) =>
      typeof base64 === 'string' && base64 ? [[reference, base64] as const, [holder, base64] as const] : [],
    ),
  );
}
