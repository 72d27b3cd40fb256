import { db, transaction } from '@main/db';
import { readSetting, writeSetting } from '@main/db/settings';
import { steadyNow } from '@main/utils/clock';
import { Refusal } from '@main/utils/errors';
import { categories, products } from '@shared/db/schema';
import { CHANGED } from '@shared/types/values';
import { asc, eq } from 'drizzle-orm';

import { loggerService } from '../../logger.service';
import { exchangeMenu, type Report } from '../../marketplaces/catalogue/exchange';
import { NINEFOOD } from '../../marketplaces/catalogue/marketplaces';
import { type Offer, readOffer } from '../../marketplaces/catalogue/offer';
import { isOnTheMenu } from '../../menu/on-the-menu';
import {
  changesFor,
  findQueuedMatch,
  makeDue,
  noteUploaded,
  type QueuedChange,
  removeIfUnchanged,
} from '../../sync/queued-changes';
import { getSettings, ninefood } from '../access';
import { NOT_PAIRED } from '../api';
import { sendMenu } from './client';
import type { MatchedMenu } from './matched-menu';
import { NinefoodMenuCache } from './menu-cache';
import { buildMenu } from './payload';
import { photoFor } from './pictures';
import { isProcessingMenu, refuseWhileProcessing, tasksUnderWay } from './processing';
import { matchNinefoodMenuIfQueued } from './queued-match';
import { isSwitch, sendSwitches } from './switches';

interface Upload {
  /** Shows the progress on the screens. */
  report?: Report;
  /** True if staff have chosen "Subir Catálogo": everything at 99Food that isn't in ZarnFood is deleted. */
  isReplacing?: boolean;
  menuCache?: NinefoodMenuCache;
}

/** Replaces 99Food's menu with ZarnFood's, and shows the progress on the screens. */
export const syncLocalToNinefood = (): Promise<void> =>
  exchangeMenu('99food', (report) => uploadMenu({ report, isReplacing: true }));

/** Notes that our whole menu must be uploaded, because the menu at 99Food is outdated. */
export function markSyncPending(): void {
  if (getSettings().syncPending !== true) ninefood.update({ settings: { syncPending: true } });
}

export async function uploadMenu({
  report = () => {},
  isReplacing = isProcessingMenu() && getSettings().deletesUnread === true,
  menuCache = new NinefoodMenuCache(),
}: Upload = {}): Promise<void> {
  if (!ninefood.isActive()) throw new Refusal('Integração inativa ou token inválido', { code: NOT_PAIRED });
  await matchNinefoodMenuIfQueued({ isReplacing });
  // Until the menus are matched, an upload could delete dishes that only 99Food sells.
  if (!isReplacing && findQueuedMatch('ninefood')) refuseWhileProcessing();
  menuCache.forget(); // the caller may have sent changes to 99Food since the menu was cached
  // Sending the photos may take minutes. The dishes are read after that, to include changes made meanwhile.
  const sentPhotos = readPhotos();
  const photos = await publishPhotos(report, menuCache, isReplacing);
  report({ step: 'Enviando o cardápio para o 99Food...' });
  menuCache.forget();
  const matchedMenu = await (isReplacing ? menuCache.read() : menuCache.readWhole());

  const isFirstUpload = !ninefood.get()!.lastSyncAt;
  const photosNow = readPhotos();
  // A photo that staff have replaced meanwhile isn't in the uploaded menu, so its change stays queued.
  const hasNewerPhoto = ({ entityType, entityId: id, changed }: QueuedChange) =>
    entityType === 'product' &&
    (changed & CHANGED.photo) !== 0 &&
    photosNow.has(id) &&
    photosNow.get(id) !== (sentPhotos.get(id) ?? '');
  const uploadedChanges = changesFor('ninefood').filter(
    (change) => change.entityType !== 'listing' && !hasNewerPhoto(change),
  );
  const active = db.select().from(categories).where(eq(categories.active, true));
  const activeCategories = active.orderBy(asc(categories.sortOrder), asc(categories.id)).all();
  const menu = buildMenu(activeCategories, readOffers(), photos, isReplacing ? undefined : matchedMenu);
  const { syncPending } = getSettings();
  // Reset this before the upload, so that a change during the upload can set it to true again.
  ninefood.update({ settings: { syncPending: false } });
  let uploadTask: string | undefined;
  try {
    uploadTask = await sendMenu(menu);
  } catch (error) {
    ninefood.update({ settings: { syncPending } });
    throw error;
  } finally {
    menuCache.forget();
  }
  transaction(() => {
    // The uploaded menu has our own ids. Until 99Food has processed this menu, it still lists the former ids.
    db.update(products).set({ ninefoodItem: null }).run();
    noteFormerItems(matchedMenu);
    const uploadTasks = uploadTask ? [...tasksUnderWay(), uploadTask] : [];
    const deletesUnread = isReplacing && matchedMenu.partialReadError !== undefined;
    ninefood.update({ lastSyncAt: new Date().toISOString(), settings: { uploadTasks, deletesUnread } });
    // 99Food may go on listing the replaced dishes for a while. Their ids are stored, so that these dishes aren't
    // matched with ZarnFood's.
    const replaced = isReplacing ? matchedMenu.unmatched.map(({ sourceId }) => NINEFOOD.deletedItemKey!(sourceId)) : [];
    writeSetting('deleted_items', [...readSetting('deleted_items'), ...replaced]);
    const finished = isFirstUpload ? uploadedChanges : uploadedChanges.filter(({ entityType }) => entityType === 'all');
    removeIfUnchanged(finished);
    noteUploaded(uploadedChanges);
  });
  loggerService.info('99Food', 'Sincronização de cardápio para o 99Food realizada com sucesso!');
}

function noteFormerItems({ matched, formerItems }: MatchedMenu): void {
  const newlyFormer = matched.flatMap(([{ sourceId }, { id }]) =>
    sourceId === String(id) ? [] : [[sourceId, id] as const],
  );
  writeSetting('former_99food_items', Object.fromEntries([...formerItems, ...newlyFormer]));
}

const SWITCHES_EVERY_MS = 1000;

async function publishPhotos(
  report: Report,
  menuCache: NinefoodMenuCache,
  isReplacing: boolean,
): Promise<Map<number, string>> {
  const triedSwitches = new Set<string>();
  // Send what staff have switched in ZarnFood before reading 99Food's menu. Otherwise, a dish that is back on sale here
  // would count as paused at 99Food, and stay off sale.
  makeDue(changesFor('ninefood').filter(isSwitch));
  await sendSwitches(menuCache, triedSwitches);
  const matchedMenu = await (isReplacing ? menuCache.read() : menuCache.readWhole());
  const photos = new Map<number, string>();
  const dishes = readOffers().map(({ product }) => product);
  let switchedAt = steadyNow();
  for (const [index, dish] of dishes.entries()) {
    if (dish.imagePath)
      report({ step: 'Enviando as fotos para o 99Food...', current: index + 1, total: dishes.length });
    const address = await photoFor(dish, matchedMenu, { isReplacing });
    if (address) photos.set(dish.id, address);
    if (steadyNow() - switchedAt < SWITCHES_EVERY_MS) continue;
    await sendSwitches(menuCache, triedSwitches);
    switchedAt = steadyNow();
  }
  return photos;
}

/** Returns the paths of our photos by the ids of their dishes. */
const readPhotos = (): Map<number, string> =>
  new Map(
    db
      .select()
      .from(products)
      .all()
      .map(({ id, imagePath }) => [id, imagePath ?? '']),
  );

const readOffers = (): Offer[] =>
  db
    .select({ id: products.id })
    .from(products)
    .where(isOnTheMenu)
    .orderBy(asc(products.sortOrder), asc(products.id))
    .all()
    .flatMap(({ id }) => readOffer(id) ?? []);
