import { readSetting } from '@main/db/settings';

import { EXTRAS_GROUP } from '../../marketplaces/catalogue/listed-menu';
import { IFOOD } from '../../marketplaces/catalogue/marketplaces';
import { type Offer, priceAt } from '../../marketplaces/catalogue/offer';
import { pairByName } from '../../marketplaces/catalogue/product-writer';
import { availability, type IFoodItem } from './client';
import { getDeterministicUUID } from './stable-id';

type ListedGroup = IFoodItem['optionGroups'][number];
type ListedOption = ListedGroup['options'][number];
type Choice = Offer['extras'][number] | Offer['groups'][number]['items'][number];

/** Where iFood keeps the photo that something shall have there; empty where it has none. */
export type PhotoOf = (stored: string | null, there?: Pick<IFoodItem, 'imagePath'>) => string;

/** A dish's options as they are here, with those that only iFood has. */
export function groupsFor(offer: Offer, there: IFoodItem | undefined, photoOf: PhotoOf): ListedGroup[] {
  const onlyThere = new Set(readSetting('incomplete_dishes'));
  const theirs = (options: ListedOption[]) => options.filter(({ id }) => onlyThere.has(id));
  const groups = compare(there?.optionGroups ?? [], offeredGroups(offer));
  const ours = groups.ours.map(([group, known]) => {
    const options = compare(known?.options ?? [], group.options);
    const others = theirs(options.others);
    const chosen = options.ours.map(([{ choice, ...option }, same]) => ({
      ...option,
      status: availability(choice.available),
      price: { value: priceAt(IFOOD, choice) },
      imagePath: photoOf(choice.imagePath, same),
    }));
    return { ...group, max: Math.max(group.max, others.length && (known?.max ?? 1)), options: [...chosen, ...others] };
  });
  const others = groups.others.map((group) => ({ ...group, options: theirs(group.options) }));
  return [...ours, ...others.filter(({ options }) => options.length > 0)];
}

/** Each of ours with its counterpart there, and the `others` there. */
function compare<Theirs extends { name: string }, Ours extends { name: string }>(there: Theirs[], here: Ours[]) {
  const pairs = pairByName(there, here);
  return {
    ours: here.map((row) => [row, pairs.find(([, known]) => known === row)?.[0]] as const),
    others: pairs.flatMap(([listed, known]) => (known ? [] : listed)),
  };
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
    name: choice.name,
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
