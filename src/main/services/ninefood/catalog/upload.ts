import { db } from '@main/db';
import { Refusal } from '@main/utils/errors';
import { categories, products } from '@shared/db/schema';
import { asc, eq } from 'drizzle-orm';

import { loggerService } from '../../logger.service';
import { exchangeMenu, type Report } from '../../marketplaces/catalogue/exchange';
import { type Offer, readOffer } from '../../marketplaces/catalogue/offer';
import { isOnTheMenu } from '../../menu/on-the-menu';
import { changesFor } from '../../sync/queued-changes';
import { getSettings, ninefood } from '../access';
import { NOT_PAIRED } from '../api';
import { sendMenu } from './client';
import { recogniseNinefoodMenu } from './download';
import { buildMenu } from './payload';
import { choosePicture, noteShown, type PublishedPicture, publishPicture } from './pictures';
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
  const published = await publishPictures(report, look);
  report({ step: 'Enviando o cardápio para o 99Food...' });
  look.forget();
  const there = await look.read();

  const offers = readOffers();
  const pictures = new Map(
    offers.flatMap(({ product }) => {
      const ours = published.get(product.id);
      const picture = isReplacing && ours ? ours.address : choosePicture(product, ours, there);
      return picture ? [[product.id, picture]] : [];
    }),
  );
  const waiting = changesFor('ninefood').filter(({ entityType }) => entityType === 'product');
  const changes = new Map(waiting.map(({ entityId, changed }) => [entityId, changed]));
  const active = db.select().from(categories).where(eq(categories.active, true));
  const menu = buildMenu(active.orderBy(asc(categories.sortOrder), asc(categories.id)).all(), offers, {
    there: isReplacing ? undefined : there,
    changes,
    pictures,
  });
  const { syncPending } = getSettings();
  ninefood.update({ settings: { syncPending: false } });
  try {
    await sendMenu(menu);
  } catch (error) {
    ninefood.update({ settings: { syncPending } });
    throw error;
  } finally {
    look.forget();
  }
  noteShown(published.values());
  ninefood.update({ lastSyncAt: new Date().toISOString() });
  loggerService.info('99Food', 'Sincronização de cardápio para o 99Food realizada com sucesso!');
}

/** What runs out in the meantime goes off sale there all the same. */
async function publishPictures(report: Report, look: Look): Promise<Map<number, PublishedPicture>> {
  const published = new Map<number, PublishedPicture>();
  const pictured = readOffers().filter(({ product }) => product.imagePath);
  await sendSwitches(look);
  for (const [index, { product }] of pictured.entries()) {
    report({ step: 'Enviando as fotos para o 99Food...', current: index + 1, total: pictured.length });
    const picture = await publishPicture(product);
    if (picture) published.set(product.id, picture);
    if (picture?.key) await sendSwitches(look);
  }
  return published;
}

const readOffers = (): Offer[] =>
  db
    .select({ id: products.id })
    .from(products)
    .where(isOnTheMenu)
    .orderBy(asc(products.sortOrder), asc(products.id))
    .all()
    .flatMap(({ id }) => readOffer(id) ?? []);
