import { db } from '@main/db';
import { Refusal } from '@main/utils/errors';
import { categories, products } from '@shared/db/schema';
import { asc, eq } from 'drizzle-orm';

import { loggerService } from '../../logger.service';
import { exchangeMenu, type Report } from '../../marketplaces/catalogue/exchange';
import { type Offer, readOffer } from '../../marketplaces/catalogue/offer';
import { isOnTheMenu } from '../../menu/on-the-menu';
import { getSettings, ninefood } from '../access';
import { NOT_PAIRED } from '../api';
import { fetchMenu, inTurn, sendMenu } from './client';
import { recogniseNinefoodMenu } from './download';
import { buildMenu } from './payload';
import { publishPicture } from './pictures';

/** Makes 99Food's menu the one that is here, while somebody watches. */
export const syncLocalToNinefood = (): Promise<void> =>
  exchangeMenu('99food', async (report) => {
    await recogniseNinefoodMenu({ isGivenUp: true });
    await uploadMenu(report);
  });

let isAhead = false;
let coming: Promise<void> | undefined;

/** Something changed here that only a whole upload brings there. */
export function noteMenuIsAhead(): void {
  isAhead = true;
  if (getSettings().syncPending !== true) ninefood.update({ settings: { syncPending: true } });
}

/** Whoever asks for it before the menu is read gets the same one. */
export function uploadMenu(report: Report = () => {}): Promise<void> {
  if (coming) return coming;
  const begun = upload(report).finally(() => {
    if (coming === begun) coming = undefined;
  });
  return (coming = begun);
}

/** Pictures take minutes. What is sent after them is the menu as it is by then. */
async function upload(report: Report): Promise<void> {
  if (!ninefood.isActive()) throw new Refusal('Integração inativa ou token inválido', { code: NOT_PAIRED });
  await recogniseNinefoodMenu();
  const pictures = await publishPictures(report);
  report({ step: 'Enviando o cardápio para o 99Food...' });
  await inTurn(async () => {
    coming = undefined;
    isAhead = false;
    const active = db.select().from(categories).where(eq(categories.active, true));
    const menu = buildMenu(active.orderBy(asc(categories.sortOrder), asc(categories.id)).all(), readOffers(), pictures);
    await sendMenu(menu);
    ninefood.update({ lastSyncAt: new Date().toISOString(), settings: { syncPending: isAhead } });
  });
  loggerService.info('99Food', 'Sincronização de cardápio para o 99Food realizada com sucesso!');
}

async function publishPictures(report: Report): Promise<Map<number, string>> {
  const pictures = new Map<number, string>();
  const pictured = readOffers().filter(({ product }) => product.imagePath);
  for (const [index, { product }] of pictured.entries()) {
    report({ step: 'Enviando as fotos para o 99Food...', current: index + 1, total: pictured.length });
    const address = await publishPicture(product);
    if (address) pictures.set(product.id, address);
  }
  // Where ours isn't here, or can't be sent now, the one there stays. Until our menu is there, its numbers are anybody's.
  if (pictures.size === pictured.length || !ninefood.get()?.lastSyncAt) return pictures;
  const { items } = await fetchMenu();
  const shown = new Map(items.map((item) => [item.app_item_id, item.head_img]));
  for (const { product } of pictured) {
    const address = pictures.get(product.id) ?? shown.get(String(product.id));
    if (address) pictures.set(product.id, address);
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
