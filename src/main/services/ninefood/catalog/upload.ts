import { db, transaction } from '@main/db';
import { readSetting, writeSetting } from '@main/db/settings';
import { steadyNow } from '@main/utils/clock';
import { Refusal } from '@main/utils/errors';
import { categories, products } from '@shared/db/schema';
import { asc, eq } from 'drizzle-orm';

import { loggerService } from '../../logger.service';
import { exchangeMenu, type Report } from '../../marketplaces/catalogue/exchange';
import { NINEFOOD } from '../../marketplaces/catalogue/marketplaces';
import { type Offer, readOffer } from '../../marketplaces/catalogue/offer';
import { isOnTheMenu } from '../../menu/on-the-menu';
import { changesFor, noteUploaded, settle } from '../../sync/queued-changes';
import { getSettings, ninefood } from '../access';
import { NOT_PAIRED } from '../api';
import { sendMenu } from './client';
import { recogniseNinefoodMenu } from './first-look';
import { buildMenu } from './payload';
import { pictureFor } from './pictures';
import { sendSwitches } from './switches';
import { Look } from './there';

interface Upload {
  report?: Report;
  /** Nothing stays there but what is here. */
  isReplacing?: boolean;
  look?: Look;
}

/** Makes 99Food's menu the one that is here, while somebody watches. */
export const syncLocalToNinefood = (): Promise<void> =>
  exchangeMenu('99food', (report) => uploadMenu({ report, isReplacing: true }));

/** Something changed here that only a whole upload brings there. */
export function noteMenuIsAhead(): void {
  if (getSettings().syncPending !== true) ninefood.update({ settings: { syncPending: true } });
}

/** Pictures take minutes. What is sent after them is the menu as it is by then. */
export async function uploadMenu({
  report = () => {},
  isReplacing = false,
  look = new Look(),
}: Upload = {}): Promise<void> {
  if (!ninefood.isActive()) throw new Refusal('Integração inativa ou token inválido', { code: NOT_PAIRED });
  await recogniseNinefoodMenu({ isGivenUp: isReplacing });
  look.forget(); // dishes may have changed there since, by what was sent before
  const pictures = await publishPictures(report, look, isReplacing);
  report({ step: 'Enviando o cardápio para o 99Food...' });
  look.forget();
  const listed = await (isReplacing ? look.read() : look.readWhole());
  const there = isReplacing ? undefined : listed;

  const { lastSyncAt } = ninefood.get()!;
  const waiting = changesFor('ninefood').filter(({ entityType }) => entityType !== 'listing');
  const active = db.select().from(categories).where(eq(categories.active, true));
  const ordered = active.orderBy(asc(categories.sortOrder), asc(categories.id)).all();
  const menu = buildMenu(ordered, readOffers(), pictures, there);
  const { syncPending } = getSettings();
  ninefood.update({ settings: { syncPending: false } });
  let uploadTask: string | undefined;
  try {
    uploadTask = await sendMenu(menu);
  } catch (error) {
    ninefood.update({ settings: { syncPending } });
    throw error;
  } finally {
    look.forget();
  }
  transaction(() => {
    db.update(products).set({ ninefoodItem: null }).run();
    ninefood.update({ lastSyncAt: new Date().toISOString(), settings: { uploadTask } });
    // 99Food may list them for a while.
    const replaced = isReplacing ? listed.others.map(({ tie }) => NINEFOOD.keyOf!(tie)) : [];
    writeSetting('deleted_items', [...readSetting('deleted_items'), ...replaced]);
    // Until 99Food shows our first menu, its numbers may still be anybody's.
    settle(waiting.filter(({ entityType }) => !lastSyncAt || entityType === 'all'));
    noteUploaded(waiting);
  });
  loggerService.info('99Food', 'Sincronização de cardápio para o 99Food realizada com sucesso!');
}

const SWITCHES_EVERY_MS = 1000;

/** What runs out in the meantime goes off sale there all the same. */
async function publishPictures(report: Report, look: Look, isReplacing: boolean): Promise<Map<number, string>> {
  await sendSwitches(look);
  const there = await (isReplacing ? look.read() : look.readWhole());
  const pictures = new Map<number, string>();
  const dishes = readOffers().map(({ product }) => product);
  let switchedAt = steadyNow();
  for (const [index, dish] of dishes.entries()) {
    if (dish.imagePath)
      report({ step: 'Enviando as fotos para o 99Food...', current: index + 1, total: dishes.length });
    const address = await pictureFor(dish, there, isReplacing);
    if (address) pictures.set(dish.id, address);
    if (steadyNow() - switchedAt < SWITCHES_EVERY_MS) continue;
    await sendSwitches(look);
    switchedAt = steadyNow();
  }
  return pictures;
}

const readOffers = (): Offer[] =>
  db
    .select({ id: products.id })
    .from(products)
    .where(isOnTheMenu)
    .orderBy(asc(products.sortOrder), asc(products.id))
    .all()
    .flatMap(({ id }) => readOffer(id) ?? []);
