/*
 * Builds one object from the local database, with the restaurant, its categories, their dishes and
 * the dishes' options, and sends it in a single request. Dishes and options are each read in
 * whole-table queries and then grouped in memory, so the number of queries doesn't grow with the
 * menu. Image data isn't read here: the caller hands over a map from stored path to encoded
 * picture, which also determines how long the upload may take.
 */
import { db } from '@main/db';
import { readRawSetting } from '@main/db/settings';
import {
  categories,
  extraGroupItems,
  productExtraGroups,
  productExtras,
  products,
  restaurants,
} from '@shared/db/schema';
import type { ExtraGroup, ExtraGroupItem, Product, ProductExtra } from '@shared/types/records';
import { groupBy } from '@shared/utils/group-by';
import { asc } from 'drizzle-orm';

import { isOffered } from '../marketplaces/catalogue/offer';
import { isOnTheMenu } from '../menu/on-the-menu';
import { sendCatalogue } from './api';
import type { Pictures } from './pictures';

/** Uploads the whole menu, which replaces the one on the web. */
export function uploadCatalogue(pictures: Pictures): Promise<unknown> {
  // Counts the pictures' characters only, not the rest of the menu. `sendCatalogue` derives its
  // time limit from this: 5,000,000 characters give 15,000 + 100,000 = 115,000 ms.
  const size = [...pictures.values()].reduce((sum, picture) => sum + picture.length, 0);
  return sendCatalogue(readCatalogue(pictures), size);
}

/**
 * Reads the restaurant's data and its whole menu in the web menu's format. Fields whose names end in `Json` hold JSON
 * as text.
 */
function readCatalogue(pictures: Pictures) {
  const restaurant = db.select().from(restaurants).limit(1).get();
  // A path that isn't in `pictures` gives null, so the entry is still sent, with its path but
  // without image data.
  const pictureOf = (stored: string | null | undefined) => pictures.get(stored ?? '') ?? null;
  // The restaurant's row may not exist yet, so every field has a fallback. Without a row or a
  // stored delivery setting, the fees are sent as mode "fixed", fee 0 and radius 5.
  const { deliveryFee = 0, deliveryRadiusKm } = restaurant ?? {};
  return {
    restaurantName: restaurant?.name || 'Restaurante ZarnFood',
    whatsappNumber: restaurant?.phone ?? '',
    bannerUrl: null,
    logoUrl: restaurant?.logoPath ?? null,
    logoBase64: pictureOf(restaurant?.logoPath),
    accentColor: '#ea580c',
    deliveryFeesJson:
      readRawSetting('digital_menu_delivery_config') ||
      JSON.stringify({ mode: 'fixed', fee: deliveryFee, maxRadiusKm: deliveryRadiusKm || 5 }),
    restaurantZipCode: restaurant?.addressZip ?? null,
    restaurantStreet: restaurant?.addressStreet ?? null,
    restaurantNeighborhood: restaurant?.addressNeighborhood ?? null,
    restaurantCity: restaurant?.addressCity ?? null,
    restaurantState: restaurant?.addressState ?? null,
    paymentMethodsJson: restaurant?.acceptedPayments || '["pix","cash","credit","debit"]',
    couponsJson: readRawSetting('digital_menu_coupons') || null,
    notificationsJson: readRawSetting('digital_menu_notifications') || null,
    categories: readCategories(pictureOf),
  };
}

/** Reads the categories with their dishes. Sold-out dishes are included, with `active: false`. */
function readCategories(pictureOf: (stored: string | null) => string | null) {
  // The id breaks ties between equal sort orders, so that the dishes don't change places from one
  // upload to the next.
  const dishes = db.select().from(products).where(isOnTheMenu).orderBy(asc(products.sortOrder), asc(products.id)).all();
  const dishesOf = groupBy(dishes, ({ categoryId }) => categoryId);
  const optionsOf = readOptions();
  // Categories aren't filtered: an inactive one is sent with its flag, and one without dishes gets
  // an empty list.
  return db
    .select()
    .from(categories)
    .orderBy(asc(categories.sortOrder), asc(categories.id))
    .all()
    .map(({ id, name, sortOrder, active }) => ({
      localId: String(id),
      name,
      position: sortOrder,
      active,
      products: (dishesOf.get(id) ?? []).map((dish) => ({
        // Orders from the web menu name the dish by this id.
        localId: String(dish.id),
        name: dish.name,
        description: dish.description ?? '',
        price: dish.price,
        imageUrl: dish.imagePath,
        imageBase64: pictureOf(dish.imagePath),
        position: dish.sortOrder,
        active: isOffered(dish),
        ...optionsOf(dish),
      })),
    }));
}

/**
 * Reads the three option tables once and returns a function that looks up a single dish's options.
 * Call it once before going through the dishes, not for each dish.
 */
function readOptions() {
  const groupsOf = groupBy(db.select().from(productExtraGroups).all(), ({ productId }) => productId);
  const itemsOf = groupBy(db.select().from(extraGroupItems).all(), ({ groupId }) => groupId);
  const extrasOf = groupBy(db.select().from(productExtras).all(), ({ productId }) => productId);
  const describeGroup = ({ id, name, minSelections, maxSelections, required }: ExtraGroup) => ({
    name,
    minSelect: minSelections,
    maxSelect: maxSelections,
    required,
    items: (itemsOf.get(id) ?? []).map(describeOption),
  });
  // A dish without groups or extras gets null, not "[]", because the lookup gives undefined and
  // `toJson` turns that into null. A group that has no items is still sent, with an empty list.
  return ({ id }: Product) => ({
    extraGroupsJson: toJson(groupsOf.get(id)?.map(describeGroup)),
    extrasJson: toJson(extrasOf.get(id)?.map(describeOption)),
  });
}

/**
 * Serves both the items of a group and a dish's separate extras. Unavailable ones are kept and
 * marked as inactive.
 */
const describeOption = ({ name, price, available }: ExtraGroupItem | ProductExtra) => ({
  name,
  price,
  active: available,
});

const toJson = (list: object[] | undefined): string | null => (list ? JSON.stringify(list) : null);
