import { extname } from 'node:path';

import { db, transaction } from '@main/db';
import { writeSetting } from '@main/db/settings';
import { messageOf, Refusal } from '@main/utils/errors';
import { saveImageWithHash } from '@main/utils/media';
import {
  categories,
  extraGroupItems,
  integrations,
  productExtraGroups,
  productExtras,
  products,
  restaurants,
} from '@shared/db/schema';
import { eq } from 'drizzle-orm';
import { z } from 'zod';

import { deliveryFeesService } from '../delivery-fees.service';
import { loggerService } from '../logger.service';
import { clearMenu } from '../menu/clear-menu';
import { returningNumbers } from '../menu/numbers';
import { enqueueListing, enqueueMenuFor } from '../sync/sync-queue';

const text = z.string().nullish();
const number = z.number().nullish();
const flag = z.boolean().nullish();

const cloudRestaurant = z.looseObject({
  restaurantName: text,
  whatsappNumber: text,
  restaurantZipCode: text,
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

/** The number that the row had here when it was uploaded. Menus of long ago have none. */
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

const cloudExtra = z.looseObject({ name: z.string(), price: number, active: flag });
const cloudExtraGroup = z.looseObject({
  name: z.string(),
  minSelect: number,
  maxSelect: number,
  required: flag,
  items: z.array(cloudExtra).nullish(),
});

/** What the central server keeps of the restaurant's web menu, as its answer carries it. */
export interface CloudMenu {
  digitalMenuConfig?: unknown;
  digitalMenuCategories?: unknown;
}

/**
 * Takes the restaurant and its menu over from the cloud, as the last upload left them there. The next upload replaces
 * the cloud's copy with what stands here: whatever isn't taken over now is lost then.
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
    // Ingredients never go to the cloud.
    clearMenu();
    const kept = new Map(
      db
        .select()
        .from(categories)
        .all()
        .map(({ name, id }) => [name, id]),
    );
    const numbers = {
      category: returningNumbers(
        categories,
        menu.data.map((category) => category.localId),
      ),
      product: returningNumbers(
        products,
        menu.data.flatMap(({ products: dishes }) => (dishes ?? []).map((dish) => dish.localId)),
      ),
    };
    for (const category of menu.data) {
      restoreCategory(category, numbers, kept.get(category.name));
      kept.delete(category.name);
    }
    // Web orders name products by their numbers, and some may have new ones.
    enqueueMenuFor('digital_menu');
    // An account that never had a menu says nothing of what the marketplaces sell.
    if (!menu.data.some((category) => category.products?.length)) return;
    // Its numbers are those of the menu that was here.
    db.update(integrations).set({ lastSyncAt: null }).where(eq(integrations.provider, 'ninefood')).run();
    enqueueListing('ifood');
    enqueueListing('ninefood');
  });
}

function restoreRestaurant(cloud: z.infer<typeof cloudRestaurant>): void {
  const fees = parseJson(cloud.deliveryFeesJson);
  const profile = {
    name: cloud.restaurantName ?? undefined,
    phone: cloud.whatsappNumber ?? undefined,
    addressZip: cloud.restaurantZipCode ?? undefined,
    addressStreet: cloud.restaurantStreet ?? undefined,
    addressNeighborhood: cloud.restaurantNeighborhood ?? undefined,
    addressCity: cloud.restaurantCity ?? undefined,
    addressState: cloud.restaurantState ?? undefined,
    logoPath: restorePicture('logos', cloud.logoUrl, cloud.logoBase64),
    acceptedPayments: cloud.paymentMethodsJson || '["pix","cash","credit","debit"]',
    deliveryFee: firstFee(fees),
  };
  const current = db.select({ id: restaurants.id }).from(restaurants).limit(1).get();
  if (current) db.update(restaurants).set(profile).where(eq(restaurants.id, current.id)).run();
  else db.insert(restaurants).values(profile).run();

  if (fees && !Array.isArray(fees)) attemptPart('as regras de entrega', () => deliveryFeesService.replaceConfig(fees));
  restoreList('digital_menu_coupons', cloud.couponsJson);
  restoreList('digital_menu_notifications', cloud.notificationsJson);
}

function restoreList(
  key: 'digital_menu_coupons' | 'digital_menu_notifications',
  json: string | null | undefined,
): void {
  const list = parseJson(json);
  if (Array.isArray(list)) writeSetting(key, list);
}

/** Menus uploaded long ago carry a plain list of fees; the first one holds everywhere. */
function firstFee(fees: unknown): number | undefined {
  if (!Array.isArray(fees) || fees.length === 0) return undefined;
  return z.looseObject({ taxa: z.number().nonnegative() }).safeParse(fees[0]).data?.taxa ?? 0;
}

type Numbers = Record<'category' | 'product', ReturnType<typeof returningNumbers>>;

/** A category that stayed with its ingredients was uploaded too, without them: it isn't made a second time. */
function restoreCategory(
  { localId: number, name, position, active, products: dishes }: CloudCategory,
  numbers: Numbers,
  keptId?: number,
): void {
  const values = { name, sortOrder: position ?? 0, active: active ?? true };
  const id = keptId ?? numbers.category(number);
  if (!keptId)
    db.insert(categories)
      .values({ ...values, id })
      .run();
  else db.update(categories).set(values).where(eq(categories.id, keptId)).run();
  for (const dish of dishes ?? []) restoreProduct(numbers.product(dish.localId), id, dish);
}

function restoreProduct(productId: number, categoryId: number, cloud: CloudProduct): void {
  db.insert(products)
    .values({
      id: productId,
      categoryId,
      name: cloud.name,
      description: cloud.description ?? '',
      price: cloud.price ?? 0,
      available: cloud.active ?? true,
      sortOrder: cloud.position ?? 0,
      productType: 'finished',
      imagePath: restorePicture('products', cloud.imageUrl, cloud.imageBase64),
    })
    .run();

  attemptPart(`os grupos de opcionais de ${cloud.name}`, () => {
    for (const group of readList(cloud.extraGroupsJson, cloudExtraGroup)) restoreExtraGroup(productId, group);
  });
  attemptPart(`os opcionais de ${cloud.name}`, () => {
    for (const extra of readList(cloud.extrasJson, cloudExtra)) {
      db.insert(productExtras)
        .values({ productId, name: extra.name, price: extra.price ?? 0, available: extra.active ?? true })
        .run();
    }
  });
}

function restoreExtraGroup(productId: number, cloud: z.infer<typeof cloudExtraGroup>): void {
  const { id: groupId } = db
    .insert(productExtraGroups)
    .values({
      productId,
      name: cloud.name,
      minSelections: cloud.minSelect ?? 0,
      maxSelections: cloud.maxSelect || 1,
      required: cloud.required ?? false,
    })
    .returning({ id: productExtraGroups.id })
    .get();
  for (const { name, price, active } of cloud.items ?? []) {
    db.insert(extraGroupItems)
      .values({ groupId, name, price: price ?? 0, available: active ?? true })
      .run();
  }
}

/** The picture itself where the cloud has it, else whatever address it knows. */
function restorePicture(folder: 'products' | 'logos', address: unknown, base64: unknown): string | undefined {
  const known = typeof address === 'string' && /^(https?|media):\/\//.test(address) ? address : undefined;
  if (typeof base64 !== 'string' || !base64) return known;
  return saveImageWithHash(Buffer.from(base64, 'base64'), folder, known && extname(known));
}

/** One product's broken list of extras costs neither the product nor the rest of the menu. */
function attemptPart(what: string, restore: () => void): void {
  try {
    restore();
  } catch (error) {
    loggerService.warn('CloudAccount', `Não foi possível restaurar ${what}: ${messageOf(error)}`);
  }
}

function* readList<Item>(json: string | null | undefined, item: z.ZodType<Item>): Generator<Item> {
  const list: unknown = json ? JSON.parse(json) : [];
  if (Array.isArray(list)) for (const each of list) yield item.parse(each);
}

function parseJson(json: string | null | undefined): unknown {
  try {
    return json ? JSON.parse(json) : undefined;
  } catch {
    return undefined;
  }
}
