import { existsSync } from 'node:fs';
import { extname } from 'node:path';

import { db, transaction } from '@main/db';
import { readSetting, writeSetting } from '@main/db/settings';
import { messageOf, Refusal } from '@main/utils/errors';
import { resolvePhysicalPath, saveImageWithHash } from '@main/utils/media';
import { namesColumns } from '@main/utils/read-input';
import { categories, integrations, products, restaurants } from '@shared/db/schema';
import { eq } from 'drizzle-orm';
import { z } from 'zod';

import { deliveryFeesService } from '../delivery-fees.service';
import { loggerService } from '../logger.service';
import { EXTRAS_GROUP, type MenuSource } from '../marketplaces/catalogue/listed-menu';
import { matchDishes } from '../marketplaces/catalogue/match-dishes';
import { ProductWriter } from '../marketplaces/catalogue/product-writer';
import { clearEmptyCategories, clearMenu } from '../menu/clear-menu';
import { earlierIdOrNew } from '../menu/known-ids';
import { enqueueMenuMatch, enqueueMenuFor } from '../sync/sync-queue';

const text = z.string().nullish();
const number = z.number().nullish();
const flag = z.boolean().nullish();

const written = z.union([z.string(), z.number().transform(String)]).nullish();
const cloudRestaurant = z.looseObject({
  restaurantName: text,
  whatsappNumber: written,
  restaurantZipCode: written,
  restaurantStreet: text,
  restaurantNeighborhood: text,
  restaurantCity: text,
  restaurantState: text,
  logoUrl: text,
  logoBase64: text,
  paymentMethodsJson: text,
  deliveryFeesJson: text,
  couponsJson: text,
  notificationsJson: text,
});

const localId = z.coerce.string().nullish().catch(null);

const cloudProduct = z.looseObject({
  localId,
  name: z.string(),
  description: text,
  price: number,
  imageUrl: text,
  imageBase64: text,
  position: number,
  active: flag,
  extraGroupsJson: text,
  extrasJson: text,
});
type CloudProduct = z.infer<typeof cloudProduct>;

const cloudCategory = z.looseObject({
  localId,
  name: z.string(),
  position: number,
  active: flag,
  products: z.array(cloudProduct).nullish(),
});
type CloudCategory = z.infer<typeof cloudCategory>;

const cloudExtra = z.looseObject({ name: z.string(), price: z.number().nonnegative().nullish(), active: flag });
const limit = z.number().int().nonnegative().nullish();
const cloudExtraGroup = z.looseObject({
  name: z.string(),
  minSelect: limit,
  maxSelect: limit,
  required: flag,
  items: z.array(cloudExtra).nullish(),
});

/**
 * The central server's copy of the restaurant: its details are in `digitalMenuConfig`, its menu in
 * `digitalMenuCategories`.
 */
export interface CloudMenu {
  digitalMenuConfig?: unknown;
  digitalMenuCategories?: unknown;
}

/**
 * Restores the restaurant's data and menu from the cloud. It must restore everything, because the next upload
 * overwrites the cloud's copy.
 */
export function restoreFromCloud({ digitalMenuConfig, digitalMenuCategories }: CloudMenu): void {
  const restaurant = cloudRestaurant.safeParse(digitalMenuConfig);
  const menu = z
    .array(cloudCategory)
    .optional()
    .safeParse(digitalMenuCategories ?? undefined);
  if (!restaurant.success || !menu.success) throw new Refusal('O cardápio guardado na nuvem está ilegível');

  transaction(() => {
    restoreRestaurant(restaurant.data);
    if (!menu.data) return;
    restoreMenu(menu.data.map(readCategory));
    // The web menu is uploaded again, because some products have new ids, and web orders refer to products by id.
    enqueueMenuFor('digital_menu');
    // Without dishes, there is nothing to match with the marketplaces' menus.
    if (!menu.data.some((category) => category.products?.length)) return;
    db.update(integrations).set({ lastSyncAt: null }).where(eq(integrations.provider, 'ninefood')).run();
    enqueueMenuMatch('ifood');
    enqueueMenuMatch('ninefood');
  });
}

export function fillGapsFromCloud({ digitalMenuConfig, digitalMenuCategories }: CloudMenu): void {
  const { data } = cloudRestaurant.safeParse(digitalMenuConfig);
  if (data) restoreRestaurant(data, { onlyMissing: true });
  const menu = z.array(cloudCategory).safeParse(digitalMenuCategories);
  const { found } = matchDishes((menu.data ?? []).map(readCategory), WEB_MENU, {});
  for (const [{ description, picture }, dish] of found) {
    db.update(products)
      .set({ description: dish.description || description || null, imagePath: dish.imagePath || picture || null })
      .where(eq(products.id, dish.id))
      .run();
  }
}

function restoreRestaurant(cloud: z.infer<typeof cloudRestaurant>, { onlyMissing = false } = {}): void {
  const here = db.select().from(restaurants).limit(1).get();
  const fees = onlyMissing && deliveryFeesService.getConfig() ? undefined : parseJson(cloud.deliveryFeesJson);
  const profile = {
    name: cloud.restaurantName || undefined,
    phone: cloud.whatsappNumber || undefined,
    addressZip: cloud.restaurantZipCode || undefined,
    addressStreet: cloud.restaurantStreet || undefined,
    addressNeighborhood: cloud.restaurantNeighborhood || undefined,
    addressCity: cloud.restaurantCity || undefined,
    addressState: cloud.restaurantState || undefined,
    logoPath: restorePicture('logos', cloud.logoUrl, cloud.logoBase64),
    acceptedPayments: cloud.paymentMethodsJson || '["pix","cash","credit","debit"]',
    deliveryFee: firstFee(fees),
  };
  const columns = Object.keys(profile) as (keyof typeof profile)[];
  const isKept = (column: (typeof columns)[number]) =>
    onlyMissing && Boolean(here?.[column]) && here?.[column] !== restaurants[column].default;
  const isAddress = (column: string) => column.startsWith('address');
  // With `onlyMissing`, an address that differs from the cloud's is kept whole. Filling its gaps from the cloud would
  // mix two addresses.
  const keepsAddress = columns.some(
    (column) => isAddress(column) && isKept(column) && profile[column] && profile[column] !== here?.[column],
  );
  const taken = columns.filter((column) => !isKept(column) && !(keepsAddress && isAddress(column)));
  const values: Partial<typeof profile> = Object.fromEntries(taken.map((column) => [column, profile[column]]));
  if (!here) db.insert(restaurants).values(values).run();
  else if (namesColumns(values)) db.update(restaurants).set(values).where(eq(restaurants.id, here.id)).run();

  if (fees && !Array.isArray(fees) && !isKept('deliveryFee'))
    attemptPart('as regras de entrega', () => deliveryFeesService.replaceConfig(fees));
  for (const [key, json] of [
    ['digital_menu_coupons', cloud.couponsJson],
    ['digital_menu_notifications', cloud.notificationsJson],
  ] as const) {
    const list = parseJson(json);
    const isKnown = onlyMissing && readSetting(key).length > 0;
    if (Array.isArray(list) && list.length > 0 && !isKnown) writeSetting(key, list);
  }
}

/**
 * Very old menus have a list of delivery fees instead of rules. Only the first fee is restored, and all customers pay
 * it.
 */
function firstFee(fees: unknown): number | undefined {
  if (!Array.isArray(fees) || fees.length === 0) return undefined;
  return z.looseObject({ taxa: z.number().nonnegative() }).safeParse(fees[0]).data?.taxa ?? 0;
}

const WEB_MENU: MenuSource = {
  platform: 'digital_menu',
  priceColumn: 'price',
  sourceIdOf: () => '',
  listsUngroupedExtras: true,
};

/**
 * Replaces ZarnFood's menu with the cloud's. A dish that ZarnFood already has keeps its row, because recipes, stock and
 * marketplaces refer to the row.
 */
function restoreMenu(menu: ReturnType<typeof readCategory>[]): void {
  const { found } = matchDishes(menu, WEB_MENU, { matchesNamesakesInOrder: true, codesMayBeOurIds: true });
  const known = new Map(found);
  // Deletes our dishes that aren't on the cloud's menu. Ingredients stay: they are never uploaded, so the cloud has no
  // copy.
  clearMenu({ products: found.map(([, { id }]) => id) });
  const kept = new Map(
    db
      .select()
      .from(categories)
      .all()
      .map(({ name, id }) => [name, id]),
  );
  const dishes = menu.flatMap((category) => category.products);
  const categoryIdFor = earlierIdOrNew(
    categories,
    menu.map(({ sourceId }) => sourceId),
  );
  const idFor = earlierIdOrNew(
    products,
    dishes.map(({ sourceId }) => sourceId),
  );
  const pictures = new Map(dishes.flatMap(({ picture }) => (picture ? [[picture, picture]] : [])));
  const writer = new ProductWriter({ from: WEB_MENU, replace: true, idFor, pictures });
  const restored = menu.map(({ sourceId, name, isActive: active, sortOrder, products: listed }) => {
    const values = { id: kept.get(name) ?? categoryIdFor(sourceId), name, active, sortOrder };
    kept.delete(name);
    db.insert(categories).values(values).onConflictDoUpdate({ target: categories.id, set: values }).run();
    for (const dish of listed) {
      writer.save(dish, known.get(dish), { categoryId: values.id, sortOrder: dish.sortOrder });
    }
    return values.id;
  });
  clearEmptyCategories(restored);
}

const readCategory = ({ localId: sourceId, name, position, active, products: dishes }: CloudCategory) => ({
  sourceId: sourceId ?? '',
  name,
  isActive: active ?? true,
  sortOrder: position ?? 0,
  products: (dishes ?? []).map(readDish),
});

const readDish = ({ localId: sourceId, name, price, active, position, ...cloud }: CloudProduct) => ({
  sourceId: sourceId ?? '',
  name,
  description: cloud.description,
  price: price ?? 0,
  isAvailable: active ?? true,
  sortOrder: position ?? 0,
  picture: restorePicture('products', cloud.imageUrl, cloud.imageBase64),
  groups: readList(`os grupos de opcionais de ${name}`, cloud.extraGroupsJson, cloudExtraGroup).map((group) => ({
    name: group.name,
    min: group.minSelect ?? 0,
    max: group.maxSelect || 1,
    isRequired: group.required ?? false,
    options: (group.items ?? []).map(readOption),
  })),
  extras: {
    name: EXTRAS_GROUP,
    options: readList(`os opcionais de ${name}`, cloud.extrasJson, cloudExtra).map(readOption),
  },
});

const readOption = ({ name, price, active }: z.infer<typeof cloudExtra>) => ({
  name,
  price: price ?? 0,
  isAvailable: active ?? true,
});

/**
 * Saves the cloud's copy of a picture if this computer doesn't have the file. Returns the picture's address, or
 * undefined if there is no picture.
 */
function restorePicture(folder: 'products' | 'logos', address: unknown, base64: unknown): string | undefined {
  const known = typeof address === 'string' && /^(https?|media):\/\//.test(address) ? address : undefined;
  // The picture on this computer is kept: the cloud's copy may be smaller.
  if (existsSync(resolvePhysicalPath(known))) return known;
  if (typeof base64 === 'string' && base64)
    return saveImageWithHash(Buffer.from(base64, 'base64'), folder, known && extname(known));
  return known?.startsWith('media:') ? undefined : known; // `media:` is a file on this computer, and it is missing
}

/**
 * Restores one part of the cloud's copy, such as a dish's extras. An error is only logged, so that the rest is still
 * restored.
 */
function attemptPart(what: string, restore: () => void): void {
  try {
    restore();
  } catch (error) {
    loggerService.warn('CloudAccount', `Não foi possível restaurar ${what}: ${messageOf(error)}`);
  }
}

function readList<Item>(what: string, json: string | null | undefined, item: z.ZodType<Item>): Item[] {
  const items: Item[] = [];
  attemptPart(what, () => {
    const list: unknown = json ? JSON.parse(json) : [];
    if (Array.isArray(list)) for (const each of list) items.push(item.parse(each));
  });
  return items;
}

function parseJson(json: string | null | undefined): unknown {
  try {
    return json ? JSON.parse(json) : undefined;
  } catch {
    return undefined;
  }
}
