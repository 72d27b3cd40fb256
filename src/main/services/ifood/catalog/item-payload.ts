import { randomUUID } from 'node:crypto';

import type { Product } from '@shared/types/records';
import { CHANGED } from '@shared/types/values';

import { IFOOD } from '../../marketplaces/catalogue/marketplaces';
import { type Offer, priceAt } from '../../marketplaces/catalogue/offer';
import { isSentPicture } from '../../marketplaces/catalogue/pictures';
import { codeOf } from '../../menu/codes';
import { parseExternalCode } from '../../menu/external-code';
import { isOnSaleIn } from './categories';
import { availability, type IFoodItem } from './client';
import { groupsFor, type PhotoOf } from './item-options';

const LONGEST_NAME = 100;
const LONGEST_DESCRIPTION = 500;

export function validateProductForIfood(product: Product): { valid: boolean; errors: string[] } {
  const { name, description } = product;
  const price = priceAt(IFOOD, product);
  const errors: string[] = [];
  if (!name.trim()) errors.push('Nome do produto é obrigatório.');
  else if (name.length > LONGEST_NAME) {
    errors.push(`Nome do produto excedeu ${LONGEST_NAME} caracteres (${name.length}).`);
  }
  if (description && description.length > LONGEST_DESCRIPTION) {
    errors.push(`Descrição do produto excedeu ${LONGEST_DESCRIPTION} caracteres (${description.length}).`);
  }
  if (price <= 0) errors.push(`Preço inválido (${price}). Deve ser maior que 0.`);
  return { valid: errors.length === 0, errors };
}

export type IFoodItemPayload = ReturnType<typeof buildIfoodPayload>;

/**
 * Builds the request that sends a whole dish to iFood. Parts not flagged in `changed` keep iFood's current values from
 * `listedItem`.
 */
export function buildIfoodPayload(
  offer: Offer,
  categoryId: string,
  images: ReadonlyMap<string, string>, // maps each of our stored photos to its path at iFood
  listedItem?: IFoodItem,
  changed: number = CHANGED.all,
) {
  const { product } = offer;
  const unchanged = (what: number) => (changed & what ? undefined : listedItem);
  const photoOf: PhotoOf = (stored, listed) => {
    const photo = listed?.imagePath ?? '';
    const wasRemovedInZarnFood = !stored && isSentPicture(photo);
    return images.get(stored ?? '') ?? (wasRemovedInZarnFood ? '' : photo);
  };
  const groups = unchanged(CHANGED.options)?.optionGroups ?? groupsFor(offer, listedItem, photoOf, changed);
  const options = groups.flatMap((group) => group.options);
  const { itemId, productId } = idsFor(product, new Set(options.flatMap((option) => [option.id, option.productId])));
  const externalCode = codeOf(product) ?? itemId;
  const { name, description } = unchanged(CHANGED.text) ?? product;
  const unchangedPrice = unchanged(CHANGED.price)?.price;
  const status = unchanged(CHANGED.status)?.status;
  return {
    item: {
      id: itemId,
      type: 'DEFAULT',
      categoryId,
      status: availability(status ? status !== 'UNAVAILABLE' : isOnSaleIn(product, categoryId)),
      price: unchangedPrice?.value ? unchangedPrice : { value: priceAt(IFOOD, product) },
      externalCode,
      index: unchanged(CHANGED.category | CHANGED.place)?.index ?? product.sortOrder,
      productId,
    },
    products: [
      {
        id: productId,
        name,
        description: description || name,
        externalCode,
        serving: 'NOT_APPLICABLE',
        dietaryRestrictions: [],
        ...picture(unchanged(CHANGED.photo)?.imagePath || photoOf(product.imagePath, listedItem)),
        optionGroups: groups.map(({ id, min, max }) => ({ id, min: min ?? 0, max: max ?? 1 })),
      },
      ...options.map((each) => ({
        id: each.productId,
        name: each.name,
        ...(each.imagePath && picture(each.imagePath)),
      })),
    ],
    optionGroups: groups.map((group) => ({
      id: group.id,
      name: group.name,
      status: 'AVAILABLE',
      optionGroupType: 'OFFER_UNIT',
      optionIds: group.options.map(({ id }) => id),
    })),
    options: options.map(({ name: _name, imagePath: _imagePath, ...option }) => ({
      ...option,
      status: option.status ?? 'AVAILABLE',
      price: { value: option.price?.value ?? 0 },
    })),
  };
}

/** The photo's path under two field names, because it isn't certain which of them iFood reads. */
const picture = (photo: string) => ({ image: photo, imagePath: photo });

function idsFor({ externalCode }: Product, idsOfOptions: Set<string>): { itemId: string; productId: string } {
  const { itemId, productId = randomUUID() } = parseExternalCode(externalCode);
  return idsOfOptions.has(itemId) || idsOfOptions.has(productId)
    ? { itemId: randomUUID(), productId: randomUUID() }
    : { itemId: itemId || randomUUID(), productId };
}
