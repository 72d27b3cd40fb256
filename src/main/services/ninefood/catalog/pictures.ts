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
import type { There } from './there';

/** 99Food takes five in ten seconds. */
const PAUSE_MS = 2500;
const ALREADY_THERE = /gift_url is:\s*(https?:\/\/\S+)/i;

const turns = new TaskQueue();
let lastUploadAt = 0;

/** A server that is down takes a minute to say so, with each picture: after a few, the menu goes without the others. */
const OUTAGES_BEFORE_REST = 3;
const REST_MS = 5 * 60_000;
const outages = { inARow: 0, lastAt: 0 };
const isResting = (): boolean => outages.inARow >= OUTAGES_BEFORE_REST && performance.now() - outages.lastAt < REST_MS;

/** The address of a dish's picture at 99Food, which gets it if need be. Without it, the dish is sold all the same. */
async function publishPicture({ id, name, imagePath }: Product): Promise<string | undefined> {
  if (!imagePath || /^https?:\/\//.test(imagePath)) return imagePath ?? undefined;
  const picture = await readPicture(imagePath);
  if (!picture) return undefined;
  const key = storeSlug() + id + createHash('md5').update(picture.bytes).digest('hex');
  return turns.run(async () => {
    const known = addressOf('99food', key);
    if (known || isResting()) return known;
    try {
      const address = (await find(key)) ?? (await upload(picture, key));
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

/**
 * Somebody may have given a dish another picture there: it stays until there is a new one here, or ours `isWanted`. One that
 * came from here goes once it is removed here.
 */
export async function pictureFor(dish: Product, there: There, isWanted = false): Promise<string | undefined> {
  const shown = there.find(dish)?.head_img ?? undefined;
  const isTheirs = !isWanted && !(unsentParts('ninefood', dish.id) & CHANGED.photo);
  if (shown && isTheirs && (dish.imagePath || !isSentPicture(shown))) return shown;
  return (await publishPicture(dish)) ?? (dish.imagePath ? shown : undefined);
}

/** The names begin with it: other restaurants keep their pictures there too. */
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

/** An earlier run of the program may have sent it. */
async function find(key: string): Promise<string | undefined> {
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
