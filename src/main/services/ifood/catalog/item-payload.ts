import { randomUUID } from 'node:crypto';

import type { Product } from '@shared/types/records';

import { EXTRAS_GROUP } from '../../marketplaces/catalogue/listed-menu';
import { IFOOD } from '../../marketplaces/catalogue/marketplaces';
import { isOffered, type Offer, priceAt } from '../../marketplaces/catalogue/offer';
import { codeOf } from '../../menu/codes';
import { parseExternalCode } from '../../menu/external-code';
import { getDeterministicUUID } from './stable-id';

export type Availability = 'AVAILABLE' | 'UNAVAILABLE';
export const availability = (isAvailable: boolean): Availability => (isAvailable ? 'AVAILABLE' : 'UNAVAILABLE');

interface Price {
  value: number;
}

interface GroupLink {
  id: string;
  min: number;
  max: number;
}

/** One item as iFood takes it, with all that hangs on it. To iFood every option is a product too. */
export interface IFoodItemPayload {
  item: {
    id: string;
    type: 'DEFAULT';
    categoryId: string;
    status: Availability;
    price: Price;
    externalCode: string;
    index: number;
    productId: string;
  };
  /** The item's own product comes first. */
  products: [MainProduct, ...OptionProduct[]];
  optionGroups: {
    id: string;
    name: string;
    status: Availability;
    optionGroupType: 'OFFER_UNIT';
    optionIds: string[];
  }[];
  options: { id: string; productId: string; status: Availability; price: Price }[];
}

interface OptionProduct {
  id: string;
  name: string;
  image?: string;
}

interface MainProduct extends OptionProduct {
  description: string;
  externalCode: string;
  serving: 'NOT_APPLICABLE';
  dietaryRestrictions: [];
  optionGroups: GroupLink[];
}

type Choice = Pick<
  Offer['extras'][number],
  'name' | 'price' | 'ifoodPrice' | 'ninefoodPrice' | 'available' | 'imagePath'
>;

const LONGEST_NAME = 100;
const LONGEST_DESCRIPTION = 500;

/** What iFood would refuse, in the words in which people read it. */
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

/** `images` says where iFood keeps our pictures. */
export function buildIfoodPayload(
  offer: Offer,
  categoryId: string,
  images: ReadonlyMap<string, string>,
): IFoodItemPayload {
  const { product } = offer;
  const groups = offeredGroups(offer);
  const options = groups.flatMap((group) => group.options);
  const { itemId, productId } = idsFor(product, new Set(options.flatMap((option) => [option.id, option.productId])));
  const imageOf = ({ imagePath }: { imagePath: string | null }) => images.get(imagePath ?? '');
  const externalCode = codeOf(product) ?? itemId;
  return {
    item: {
      id: itemId,
      type: 'DEFAULT',
      categoryId,
      status: availability(isOffered(product)),
      price: { value: priceAt(IFOOD, product) },
      externalCode,
      index: product.sortOrder,
      productId,
    },
    products: [
      {
        id: productId,
        name: product.name,
        description: product.description || product.name,
        externalCode,
        serving: 'NOT_APPLICABLE',
        dietaryRestrictions: [],
        image: imageOf(product) ?? '',
        optionGroups: groups.map(({ id, min, max }) => ({ id, min, max })),
      },
      ...options.map((option) => ({ id: option.productId, name: option.choice.name, image: imageOf(option.choice) })),
    ],
    optionGroups: groups.map(({ id, name, options: members }) => ({
      id,
      name,
      status: 'AVAILABLE',
      optionGroupType: 'OFFER_UNIT',
      optionIds: members.map((option) => option.id),
    })),
    options: options.map(({ choice, ...ids }) => ({
      ...ids,
      status: availability(choice.available),
      price: { value: priceAt(IFOOD, choice) },
    })),
  };
}

/** Published again, a product is the item that it was. An option's ids would make one item of the two. */
function idsFor({ externalCode }: Product, idsOfOptions: Set<string>): { itemId: string; productId: string } {
  const { itemId, productId = randomUUID() } = parseExternalCode(externalCode);
  return idsOfOptions.has(itemId) || idsOfOptions.has(productId)
    ? { itemId: randomUUID(), productId: randomUUID() }
    : { itemId: itemId || randomUUID(), productId };
}

/** Groups and options have no ids of iFood's here: theirs follow from their names, and are the same each time. */
function offeredGroups({ product, groups, extras }: Offer) {
  const offered = withSeeds(groups).map(([{ name, minSelections: min, maxSelections: max, items }, groupSeed]) => {
    const seed = `${product.id}-${groupSeed}`;
    const options = optionsOf(items, 'option', seed);
    return { id: getDeterministicUUID(`ifood-optiongroup-${seed}`), name, min, max, options };
  });
  if (extras.length === 0) return offered;
  const extrasGroup = {
    id: getDeterministicUUID(`ifood-extragroup-${product.id}`),
    name: EXTRAS_GROUP,
    min: 0,
    max: extras.reduce((sum, { maxQuantity }) => sum + (maxQuantity || 1), 0),
    options: optionsOf(extras, 'extra', String(product.id)),
  };
  return [...offered, extrasGroup];
}

const optionsOf = (choices: Choice[], kind: 'option' | 'extra', groupSeed: string) =>
  withSeeds(choices).map(([choice, seed]) => ({
    id: getDeterministicUUID(`ifood-${kind}-${groupSeed}-${seed}`),
    productId: getDeterministicUUID(`ifood-${kind}prod-${groupSeed}-${seed}`),
    choice,
  }));

/** A combo's two drinks are two groups of one name: from the second on, the place among them tells them apart. */
function withSeeds<Row extends { name: string }>(rows: Row[]): [Row, string][] {
  const counts = new Map<string, number>();
  return rows.map((row) => {
    const name = row.name.trim().toLowerCase();
    const count = (counts.get(name) ?? 0) + 1;
    counts.set(name, count);
    return [row, count === 1 ? name : `${name}-${count}`];
  });
}
