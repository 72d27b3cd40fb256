import { db, transaction } from '@main/db';
import { withErrorPrefix } from '@main/utils/error-prefix';
import { isRefusal, messageOf, Refusal } from '@main/utils/errors';
import { inParallel } from '@main/utils/in-parallel';
import { products } from '@shared/db/schema';
import type { Product } from '@shared/types/records';
import { CHANGED } from '@shared/types/values';
import { plain } from '@shared/utils/search';
import { and, eq, sql } from 'drizzle-orm';

import { loggerService } from '../../logger.service';
import { IFOOD } from '../../marketplaces/catalogue/marketplaces';
import { explainUnclear, matchMenus } from '../../marketplaces/catalogue/match-menus';
import { isOffered, type Offer, priceAt, readOffer } from '../../marketplaces/catalogue/offer';
import { addressOf, bringPictures, keepAddress, readPicture } from '../../marketplaces/catalogue/pictures';
import { linkCode, ownCode, parseExternalCode, withTypedCode } from '../../menu/external-code';
import { isOnTheMenu } from '../../menu/on-the-menu';
import { removeQueuedPrice, unsentParts } from '../../sync/queued-changes';
import { ifood } from '../access';
import { type IFoodAnswer, isRejected } from '../api';
import { ensureCategory, isCategoryOn, isOnSaleIn } from './categories';
import { ask, availability, conflictingId, putItem, refusedBy, UNREACHABLE, uploadImageToIfood } from './client';
import { pairOptions } from './item-options';
import { buildIfoodPayload, type IFoodItemPayload, validateProductForIfood } from './item-payload';
import { readListedMenu } from './listing';
import { IfoodMenuCache } from './menu-cache';

const OPTIONS_AT_ONCE = 5;

async function sendWholeDish(id: number, changed: number, menuCache: IfoodMenuCache): Promise<void> {
  // Uploading photos takes long, and staff may change the dish meanwhile. So it is read again after each step.
  await bringPictures(picturesOf(readValid(id)).map(({ imagePath }) => imagePath));
  const images = await uploadPictures(readValid(id));
  const { name, categoryId, externalCode } = readValid(id).product;
  const item = await menuCache.find(externalCode);
  const failure = `Falha ao garantir categoria para produto ${name}`;
  const ifoodCategoryId =
    item && !(changed & CHANGED.category)
      ? item.categoryId
      : await withErrorPrefix(failure, () => ensureCategory(categoryId, menuCache));
  const offer = readValid(id);
  const payload = buildIfoodPayload(offer, ifoodCategoryId, images, item, changed);
  // The item's ids are stored before it is sent: if the answer gets lost, the retry must not create a second item.
  const tie = linkOf(payload);
  storeCode(id, tie);
  const typed = () => ownCode(readOffer(id)?.product.externalCode ?? tie);
  menuCache.noteChange(payload.item.id);
  try {
    await send(payload);
  } catch (error) {
    const before = offer.product.externalCode;
    const isTypedMeanwhile = typed() !== ownCode(tie);
    const mayHaveArrived = isRefusal(error, UNREACHABLE);
    if (!mayHaveArrived) storeCode(id, isTypedMeanwhile ? withTypedCode(before, typed() ?? null) : before);
    throw error;
  }
  storeCode(id, withTypedCode(linkOf(payload), typed() ?? null));

  if (item && !(changed & CHANGED.options)) return;
  // Sending an item doesn't change the status of options that iFood already has, so each option is switched separately.
  await inParallel(payload.options, OPTIONS_AT_ONCE, async ({ id: optionId, status }) => {
    const answer = await patch('/options/status', { optionId, status });
    const sellsOn = !answer.ok && answer.status !== 404 && status === availability(false);
    if (sellsOn)
      throw refusedBy(answer, `O iFood continua vendendo uma opção esgotada de ${name}; desative-a no painel do iFood`);
  });
}

const linkOf = ({ item: { id: itemId, externalCode, productId } }: IFoodItemPayload): string =>
  linkCode({ itemId, externalCode, productId });

const storeCode = (productId: number, externalCode: string | null): void =>
  void db.update(products).set({ externalCode }).where(eq(products.id, productId)).run();

/** Sends a dish to iFood. If the dish is invalid or iFood refuses it, at least the new price and status are sent. */
export async function syncProduct(
  productId: number,
  changed: number = CHANGED.all,
  menuCache = new IfoodMenuCache(),
): Promise<void> {
  if (!readOffer(productId)) return;
  try {
    await sendWholeDish(productId, changed, menuCache);
  } catch (error) {
    const current = readOffer(productId)?.product;
    const itemId = current && !isRefusal(error, UNREACHABLE) ? IFOOD.sourceIdOf(current) : '';
    if (!itemId) throw error;
    const priceNow = () => priceAt(IFOOD, readOffer(productId)?.product ?? current!);
    const value = priceNow();
    if (changed & CHANGED.price && value > 0) {
      const { ok } = await patch('/items/price', { itemId, price: { value } });
      // Mark the price as sent, so that retries leave it out. They would overwrite a discount that staff have set at
      // iFood meanwhile.
      if (ok && priceNow() === value) removeQueuedPrice('ifood', productId);
    }
    if (changed & CHANGED.status) await switchItem(itemId, await isOnSaleAtIfood(current!, menuCache));
    throw error;
  }
}

/** Sends iFood only those changes of a dish that the sync queue lists as unsent. */
export async function syncChange(productId: number, menuCache = new IfoodMenuCache()): Promise<void> {
  const known = readOffer(productId)?.product;
  if (!known) return;
  if (!IFOOD.sourceIdOf(known)) await linkToIfoodDishOfSameName(known, menuCache);
  let unsent = unsentParts('ifood', productId);
  // A dish that has gone off sale is switched off at iFood first, because sending its other changes may take long.
  const hasSlowChanges = (unsent & ~(CHANGED.status | CHANGED.price)) !== 0;
  const itemId = IFOOD.sourceIdOf(known);
  if (itemId && hasSlowChanges && unsent & CHANGED.status && !isOffered(known))
    await patch('/items/status', { itemId, status: availability(false) });
  // Moving a dish means sending it whole. So skip the move if the dish isn't valid for iFood, or is already in place.
  const canMove = validateProductForIfood(known).valid;
  if (unsent & CHANGED.place && (!canMove || (await isInPlaceAtIfood(productId, menuCache)))) unsent &= ~CHANGED.place;
  // Options that only went on or off sale are switched one by one. If that isn't possible, the whole dish is sent.
  const switches = unsent & (CHANGED.switched | CHANGED.optionsOffSale);
  if (switches && !(unsent & CHANGED.options)) {
    const areSwitched = await switchOptions(productId, unsent, menuCache);
    unsent = areSwitched ? unsent & ~switches : unsent | CHANGED.options;
  }
  const needsWholeDish = (unsent & CHANGED.rest) !== 0;
  if (needsWholeDish || !(await syncPriceAndStatus(productId, unsent, menuCache)))
    await syncProduct(productId, unsent, menuCache);
}

/**
 * True if the dish has the same sort position at iFood as in ZarnFood. An item without an index counts as the first.
 */
async function isInPlaceAtIfood(productId: number, menuCache: IfoodMenuCache): Promise<boolean> {
  const product = readOffer(productId)?.product;
  const item = product && (await menuCache.find(product.externalCode));
  return item !== undefined && (item.index ?? 0) === product!.sortOrder;
}

/**
 * Puts the dish's options on or off sale at iFood, one by one. Returns false if the whole dish must be sent instead.
 */
async function switchOptions(productId: number, changed: number, menuCache: IfoodMenuCache): Promise<boolean> {
  const offer = readOffer(productId);
  const item = offer && (await menuCache.find(offer.product.externalCode));
  if (!item) return false;
  const pairs = pairOptions(offer, item);
  const mayPutOnSale = (changed & CHANGED.switched) !== 0;
  for (const { choice, option } of pairs) {
    const status = availability(choice.available);
    if (!option || availability(option.status !== 'UNAVAILABLE') === status || (choice.available && !mayPutOnSale))
      continue;
    if (!(await patch('/options/status', { optionId: option.id, status })).ok) return false;
    option.status = status;
  }
  // Return false if an option must be added at iFood, so that the caller sends the whole dish. Options can't be added
  // otherwise.
  const mustAddOption = mayPutOnSale && pairs.some(({ option }) => !option);
  return !mustAddOption;
}

async function linkToIfoodDishOfSameName(dish: Product, menuCache: IfoodMenuCache): Promise<void> {
  const isNamesake = ({ name }: { name: string }) => plain(name.trim()) === plain(dish.name.trim());
  const menu = await withErrorPrefix(`Falha ao procurar ${dish.name} no iFood`, () => readListedMenu(menuCache));
  if (!menu.some((category) => category.products.some(isNamesake))) return;
  const { unclear } = transaction(() => matchMenus(IFOOD, menu));
  const isLinked = IFOOD.sourceIdOf(readOffer(dish.id)?.product ?? dish) !== '';
  if (!isLinked && unclear.some(isNamesake)) throw new Refusal(explainUnclear(dish));
}

/**
 * Sends iFood a dish's price and whether it is on sale, if these have changed. Returns true if iFood needs nothing
 * more, and false if it needs the whole dish.
 */
async function syncPriceAndStatus(productId: number, changed: number, menuCache: IfoodMenuCache): Promise<boolean> {
  const product = readOffer(productId)?.product;
  if (!product) return false;
  const itemId = IFOOD.sourceIdOf(product);
  const isNewAtIfood = itemId === '';
  if (isNewAtIfood) return !isOffered(product);
  if (changed === 0) {
    const isStillListed = (await menuCache.find(product.externalCode))?.id === itemId;
    return isStillListed;
  }
  const isOnSale = await isOnSaleAtIfood(product, menuCache);
  menuCache.noteChange(itemId);
  const [status, value] = [availability(isOnSale), priceAt(IFOOD, product)];
  // iFood would accept a price of 0 here. After false, the caller sends the whole dish, and our check then refuses the
  // price.
  if (changed & CHANGED.price && value <= 0) return false;
  const news = { status: { itemId, status }, price: { itemId, price: { value } } };
  // A dish that comes back on sale gets its new price first, so nobody pays the old price.
  const steps = isOnSale ? (['price', 'status'] as const) : (['status', 'price'] as const);
  for (const step of steps)
    if (changed & CHANGED[step] && !(await patch(`/items/${step}`, news[step])).ok) return false;
  return true;
}

async function isOnSaleAtIfood(product: Product, menuCache: IfoodMenuCache): Promise<boolean> {
  if (!isOffered(product)) return false;
  if (isCategoryOn(product)) return true;
  const item = await menuCache.find(product.externalCode);
  return isOnSaleIn(product, item?.categoryId);
}

async function patch(tail: string, body: object): Promise<IFoodAnswer> {
  const answer = await ask(tail, { method: 'PATCH', body });
  const isClear = answer.ok || isRejected(answer);
  if (isClear) return answer;
  throw refusedBy(answer, 'O iFood não respondeu como devia', UNREACHABLE);
}

/** Takes a deleted dish's item off sale at iFood. Does nothing if the item belongs to another dish now. */
export async function takeOffSale(externalCode: string | null): Promise<void> {
  const { itemId } = parseExternalCode(externalCode);
  const isTied = sql`instr(${products.externalCode}, ${itemId}) = 1`;
  if (!itemId || db.select({ id: products.id }).from(products).where(and(isOnTheMenu, isTied)).get()) return;
  await switchItem(itemId, false);
}

async function switchItem(itemId: string, isOnSale: boolean): Promise<void> {
  const answer = await patch('/items/status', { itemId, status: availability(isOnSale) });
  if (!answer.ok && answer.status !== 404)
    throw refusedBy(answer, 'O iFood não aceitou ativar ou desativar um produto; confira no painel do iFood');
}

function readValid(productId: number): Offer {
  const offer = readOffer(productId);
  if (!offer) throw new Refusal('Este produto não está mais no cardápio.');
  const { valid, errors } = validateProductForIfood(offer.product);
  if (valid) return offer;
  throw new Refusal(`Erro de validação para ${offer.product.name || 'Produto sem nome'}: ${errors.join(' | ')}`);
}

const picturesOf = ({ product, groups, extras }: Offer) =>
  [product, ...groups.flatMap(({ items }) => items), ...extras].flatMap(({ name, imagePath }) =>
    imagePath ? { name, imagePath } : [],
  );

/**
 * Uploads the photos that iFood doesn't have yet. Returns iFood's path for each local path, without the photos that
 * failed.
 */
async function uploadPictures(offer: Offer): Promise<Map<string, string>> {
  const store = `ifood ${ifood.get()?.merchantId}`;
  const images = new Map<string, string>();
  for (const { name, imagePath } of picturesOf(offer)) {
    if (images.has(imagePath)) continue;
    try {
      const known = addressOf(store, imagePath);
      const picture = known ? undefined : await readPicture(imagePath);
      const image = known ?? (picture && (await uploadImageToIfood(picture)));
      if (!image) throw new Refusal('O arquivo da foto não foi encontrado.');
      images.set(imagePath, image);
      keepAddress(store, imagePath, image);
    } catch (error) {
      loggerService.warn('IFood', `Falha no upload da imagem para ${name}: ${messageOf(error)}`);
    }
  }
  return images;
}

async function send(payload: IFoodItemPayload): Promise<void> {
  const answer = await putItem(payload);
  if (answer.ok) return;
  const conflict = conflictingId(answer);
  if (conflict) {
    const { item, options } = payload;
    const isOurs = conflict === item.id || conflict === item.productId;
    if (!isOurs && options.some(({ id, productId }) => id === conflict || productId === conflict)) {
      throw new Refusal(
        `Conflito no iFood causado por um opcional deletado ou conflitante (ID: ${conflict}). Remova ou renomeie este opcional no cardápio local.`,
      );
    }
    // iFood already has this dish under another id, so the item with that id is updated.
    item.id = conflict;
    if ((await putItem(payload)).ok) return;
  }
  throw refusedBy(answer, 'Falha ao publicar via PUT Items');
}
