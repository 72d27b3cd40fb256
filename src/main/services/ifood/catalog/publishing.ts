import { db } from '@main/db';
import { readSetting } from '@main/db/settings';
import { isRefusal, messageOf, Refusal } from '@main/utils/errors';
import { explained } from '@main/utils/explain';
import { inParallel } from '@main/utils/in-parallel';
import { Turns } from '@main/utils/turns';
import { products } from '@shared/db/schema';
import type { Product } from '@shared/types/records';
import { CHANGED } from '@shared/types/values';
import { and, eq, sql } from 'drizzle-orm';

import { loggerService } from '../../logger.service';
import { IFOOD } from '../../marketplaces/catalogue/marketplaces';
import { isOffered, type Offer, priceAt, readOffer } from '../../marketplaces/catalogue/offer';
import { addressOf, bringPictures, keepAddress, readPicture } from '../../marketplaces/catalogue/pictures';
import { explainUnclear, isUnclear } from '../../marketplaces/catalogue/recognise';
import { linkCode, ownCode, parseExternalCode, withTypedCode } from '../../menu/external-code';
import { isListedAtIfood, isOnTheMenu } from '../../menu/on-the-menu';
import { expectWhole } from '../../sync/queued-changes';
import { ifood } from '../access';
import { isNo } from '../api';
import { ensureCategory, forgetCategory } from './categories';
import {
  ask,
  conflictingId,
  fetchCatalogWithItems,
  putItem,
  refusedBy,
  UNREACHABLE,
  uploadImageToIfood,
} from './client';
import { autoMatchCatalog } from './download';
import {
  type Availability,
  availability,
  buildIfoodPayload,
  type IFoodItemPayload,
  validateProductForIfood,
} from './item-payload';

const CATEGORY_GONE = 'ifood_category_gone';
const OPTIONS_AT_ONCE = 5;

const turns = new Turns();

/**
 * Puts a product on sale as it is now, with its options, in a category of iFood's. Answers its item's id. One at a time
 * for each product: two first ones would make two items of it.
 */
export const publishProduct = ({ id }: Pick<Product, 'id'>, ifoodCategoryId: string): Promise<string> =>
  turns.take(async () => {
    // Pictures take long. What is sent after them is the product as it is by then.
    await bringPictures(picturesOf(readValid(id)).map(({ imagePath }) => imagePath));
    const images = await uploadPictures(readValid(id));
    const offer = readValid(id);
    const payload = buildIfoodPayload(offer, ifoodCategoryId, images);
    // Kept before it is sent: if the answer gets lost, the next try must mean the same item.
    const tie = linkOf(payload);
    saveCode(id, tie);
    if (!IFOOD.tieOf(offer.product)) expectWhole('ifood', id);
    // Somebody may type another code meanwhile, which stays.
    const typed = () => ownCode(readOffer(id)?.product.externalCode ?? tie);
    try {
      await send(payload);
    } catch (error) {
      const before = offer.product.externalCode;
      const isTyped = typed() !== ownCode(tie);
      if (!isRefusal(error, UNREACHABLE)) saveCode(id, isTyped ? withTypedCode(before, typed() ?? null) : before);
      throw error;
    }
    saveCode(id, withTypedCode(linkOf(payload), typed() ?? null));

    // iFood keeps an option's state when its item is sent again. Waited for, or an older state could arrive last.
    await inParallel(payload.options, OPTIONS_AT_ONCE, (option) => patchOptionStatus(option.id, option.status));
    return payload.item.id;
  }, String(id));

const linkOf = ({ item: { id: itemId, externalCode, productId } }: IFoodItemPayload): string =>
  linkCode({ itemId, externalCode, productId });

const saveCode = (productId: number, externalCode: string | null): void =>
  void db.update(products).set({ externalCode }).where(eq(products.id, productId)).run();

/** Brings the item of a product up to date, in its category. Nothing to do for one that isn't on the menu. */
export async function syncProduct(productId: number): Promise<void> {
  const product = readOffer(productId)?.product;
  if (!product) return;
  const publish = async () => {
    const failure = `Falha ao garantir categoria para produto ${product.name}`;
    await publishProduct(product, await explained(failure, () => ensureCategory(product.categoryId)));
  };
  try {
    await publish();
  } catch (error) {
    if (isRefusal(error, CATEGORY_GONE)) {
      forgetCategory(product.categoryId);
      await publish();
      return;
    }
    // What iFood can't take as it is now still goes on and off sale there.
    const current = readOffer(productId)?.product;
    const itemId = current && IFOOD.tieOf(current);
    if (itemId && !isRefusal(error, UNREACHABLE)) await switchItem(itemId, isOffered(current));
    throw error;
  }
}

/**
 * The same for a change here, of which iFood hears no more than what `changed`. A dish that it may list already isn't put
 * there a second time.
 */
export async function syncChange(productId: number, changed: number = CHANGED.all): Promise<void> {
  const product = readOffer(productId)?.product;
  const isNew = product && !IFOOD.tieOf(product);
  // The store may have sold at iFood long before it was paired here.
  if (isNew && (!isListedAtIfood() || readSetting('unmatched_dishes').ifood?.length)) await refuseUnclear(product);
  if (changed & CHANGED.rest || !(await syncOffer(productId, changed))) await syncProduct(productId);
}

/** What a dish costs there, and whether it is on sale. False where iFood takes that only with the whole dish. */
async function syncOffer(productId: number, changed: number): Promise<boolean> {
  const product = readOffer(productId)?.product;
  const itemId = product && IFOOD.tieOf(product);
  // What isn't there needn't go off sale there.
  if (!itemId) return product !== undefined && !isOffered(product);
  const [status, value] = [availability(isOffered(product)), priceAt(IFOOD, product)];
  const tell = {
    status: () => patchItem('status', { itemId, status }),
    // One without a price isn't given away.
    price: async () => value > 0 && patchItem('price', { itemId, price: { value } }),
  };
  // Off sale at once, and back only at its new price.
  const steps = isOffered(product) ? (['price', 'status'] as const) : (['status', 'price'] as const);
  for (const step of steps) if (changed & CHANGED[step] && !(await tell[step]())) return false;
  return true;
}

/** False where iFood says no to it. */
async function patchItem(what: 'status' | 'price', body: object): Promise<boolean> {
  const answer = await ask(`/items/${what}`, { method: 'PATCH', body });
  // Whatever else it says is no word about the dish.
  if (!answer.ok && !isNo(answer)) throw refusedBy(answer, 'O iFood não respondeu como devia', UNREACHABLE);
  return answer.ok;
}

async function refuseUnclear(product: Product): Promise<void> {
  await autoMatchCatalog();
  const isTied = IFOOD.tieOf(readOffer(product.id)?.product ?? product) !== '';
  if (isTied || !isUnclear(IFOOD, product)) return;
  throw new Refusal(explainUnclear(product));
}

/** For a product that is gone here: by then its item may be another one's. */
export async function takeOffSale(externalCode: string | null): Promise<void> {
  const { itemId } = parseExternalCode(externalCode);
  const isTied = sql`instr(${products.externalCode}, ${itemId}) = 1`;
  if (!itemId || db.select({ id: products.id }).from(products).where(and(isOnTheMenu, isTied)).get()) return;
  await switchItem(itemId, false);
}

async function switchItem(itemId: string, isOnSale: boolean): Promise<void> {
  const answer = await ask('/items/status', { method: 'PATCH', body: { itemId, status: availability(isOnSale) } });
  if (!answer.ok && answer.status !== 404) throw refusedBy(answer, 'O iFood não mudou a disponibilidade de um produto');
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
 * Where iFood keeps each of the pictures, which it gets once. A dish without its picture is sold all the same; one that
 * has a picture there keeps it until ours has arrived.
 */
async function uploadPictures(offer: Offer): Promise<Map<string, string>> {
  const store = `ifood ${ifood.get()?.merchantId}`;
  const images = new Map<string, string>();
  const missing = new Map<string, string>();
  for (const { name, imagePath } of picturesOf(offer)) {
    if (images.has(imagePath)) continue;
    try {
      const known = addressOf(store, imagePath);
      const picture = known ? undefined : await readPicture(imagePath);
      const image = known ?? (picture && (await uploadImageToIfood(picture)));
      if (!image) throw new Refusal('A foto não está aqui.');
      images.set(imagePath, image);
      keepAddress(store, imagePath, image);
    } catch (error) {
      loggerService.warn('IFood', `Falha no upload da imagem para ${name}: ${messageOf(error)}`);
      missing.set(name, imagePath);
    }
  }
  const shown = missing.size > 0 ? await readPicturesThere(offer.product) : undefined;
  for (const [name, imagePath] of missing) {
    const image = shown?.get(name);
    if (image) images.set(imagePath, image);
  }
  return images;
}

/** By the names that a dish and its options have here. */
async function readPicturesThere(dish: Product): Promise<Map<string, string>> {
  const tie = IFOOD.tieOf(dish);
  const menu = tie ? await fetchCatalogWithItems() : [];
  const item = menu.flatMap(({ items }) => items).find(({ id }) => id === tie);
  const options = item?.optionGroups.flatMap((group) => group.options) ?? [];
  const shown = [...options, { ...item, name: dish.name }];
  return new Map(shown.flatMap(({ name, imagePath }) => (imagePath ? [[name, imagePath]] : [])));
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
    // iFood knows the product already, under an item that we had lost sight of.
    item.id = conflict;
    if ((await putItem(payload)).ok) return;
  }
  const isCategoryGone = answer.status === 400 && /categoryid|category not found/i.test(answer.text);
  throw refusedBy(answer, 'Falha ao publicar via PUT Items', isCategoryGone ? CATEGORY_GONE : undefined);
}

/** One that iFood refuses is only logged: the item itself was sent with the same state. */
async function patchOptionStatus(optionId: string, status: Availability): Promise<void> {
  const answer = await ask('/options/status', { method: 'PATCH', body: { optionId, status } });
  if (!answer.ok) loggerService.warn('IFood', `O iFood não mudou o opcional ${optionId}: ${answer.text}`);
}
