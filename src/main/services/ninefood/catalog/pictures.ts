import { createHash } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';

import { db } from '@main/db';
import { steadyNow } from '@main/utils/clock';
import { isRefusal, messageOf } from '@main/utils/errors';
import { TaskQueue } from '@main/utils/task-queue';
import { restaurants } from '@shared/db/schema';
import type { Product } from '@shared/types/records';
import { CHANGED } from '@shared/types/values';
import { isRecord, recordsOf } from '@shared/utils/json';

import { cloudAccountService } from '../../cloud-account.service';
import { loggerService } from '../../logger.service';
import {
  addressOf,
  isSentPicture,
  keepAddress,
  type Picture,
  readPicture,
} from '../../marketplaces/catalogue/pictures';
import { unsentParts } from '../../sync/queued-changes';
import { askNinefood, refusedBy, UNREACHABLE } from '../api';
import type { MatchedMenu } from './matched-menu';

/** The pause between two uploads. 99Food accepts five photos in ten seconds, and we stay a little below that. */
const PAUSE_MS = 2500;
/** 99Food refuses a photo that was uploaded before. The error message contains the photo's URL. */
const ALREADY_THERE = /gift_url is:\s*(https?:\/\/\S+)/i;

const uploads = new TaskQueue();
let lastUploadAt = 0;

/** After three failures in a row, no photo is sent for five minutes: each failure costs a minute of retries. */
const OUTAGES_BEFORE_REST = 3;
const REST_MS = 5 * 60_000;
const outages = { inARow: 0, lastAt: 0 };
const isResting = (): boolean => outages.inARow >= OUTAGES_BEFORE_REST && performance.now() - outages.lastAt < REST_MS;

/** Resolves to the URL of a dish's photo. A photo that 99Food doesn't have yet is uploaded first. */
async function publishPhoto({ id, name, imagePath }: Product): Promise<string | undefined> {
  if (!imagePath || /^https?:\/\//.test(imagePath)) return imagePath ?? undefined;
  const photo = await readPicture(imagePath);
  if (!photo) return undefined;
  const key = storeSlug() + id + createHash('md5').update(photo.bytes).digest('hex');
  return uploads.run(async () => {
    const known = addressOf('99food', key);
    if (known || isResting()) return known;
    try {
      const address = (await findUploaded(key)) ?? (await upload(photo, key));
      keepAddress('99food', key, address);
      outages.inARow = 0;
      return address;
    } catch (error) {
      if (isRefusal(error, UNREACHABLE))
        Object.assign(outages, { inARow: outages.inARow + 1, lastAt: performance.now() });
      loggerService.warn('99Food', `A foto de ${name} não pôde ser enviada: ${messageOf(error)}`);
      return undefined;
    }
  });
}

export async function photoFor(
  dish: Product,
  matchedMenu: MatchedMenu,
  { isReplacing = false } = {},
): Promise<string | undefined> {
  const shown = matchedMenu.findItem(dish)?.head_img ?? undefined;
  const isReplaced = isReplacing || (unsentParts('ninefood', dish.id) & CHANGED.photo) !== 0;
  const isRemovedHere = shown !== undefined && !dish.imagePath && isSentPicture(shown);
  if (matchedMenu.partialReadError && !isReplaced) return undefined;
  // Send the photo that 99Food already shows. A menu upload without this photo would remove it from 99Food.
  if (shown && !isReplaced && !isRemovedHere) return shown;
  // If our photo can't be sent, keep the one that 99Food shows. If the dish has no photo here, send none.
  return (await publishPhoto(dish)) ?? (dish.imagePath ? shown : undefined);
}

/**
 * Returns the restaurant's name as a prefix for its photos' keys, so that they can't clash with other restaurants'
 * photos at 99Food.
 */
function storeSlug(): string {
  const { slug } = cloudAccountService.getStoreData() ?? {};
  if (slug) return slug;
  const { name = '' } = db.select({ name: restaurants.name }).from(restaurants).get() ?? {};
  return name
    .toLowerCase()
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .replace(/[^a-z0-9]/g, '-');
}

/**
 * Returns the address of a photo that was uploaded to 99Food before, for instance by this restaurant's former computer.
 */
async function findUploaded(key: string): Promise<string | undefined> {
  const query = { ext: key, current_page: '1', page_size: '10' };
  const { errno, data } = await askNinefood('/v3/image/image/getImageUploadInfoPageList', { query });
  const known = errno === 0 && isRecord(data) ? recordsOf(data.list).find(({ ext }) => ext === key) : undefined;
  return addressIn(known?.giftUrl);
}

async function upload({ name, bytes }: Picture, key: string): Promise<string> {
  await wait(Math.max(0, lastUploadAt + PAUSE_MS - steadyNow()));
  lastUploadAt = steadyNow();
  const form = new FormData();
  form.set('ext', key);
  form.set('image_file', new Blob([new Uint8Array(bytes)], { type: 'image/jpeg' }), name);
  const answer = await askNinefood('/v3/image/image/uploadImage', { body: form });
  const address =
    answer.errno === 0 && isRecord(answer.data) ? answer.data.giftUrl : ALREADY_THERE.exec(answer.errmsg)?.[1];
  const found = addressIn(address);
  if (!found) throw refusedBy(answer);
  return found;
}

const addressIn = (value: unknown): string | undefined => (typeof value === 'string' && value ? value : undefined);
