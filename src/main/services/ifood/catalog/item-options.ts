import { readSetting } from '@main/db/settings';
import { CHANGED } from '@shared/types/values';

import { EXTRAS_GROUP } from '../../marketplaces/catalogue/listed-menu';
import { IFOOD } from '../../marketplaces/catalogue/marketplaces';
import { type Offer, priceAt } from '../../marketplaces/catalogue/offer';
import { pairByName } from '../../marketplaces/catalogue/product-writer';
import { availability, type IFoodItem } from './client';
import { getDeterministicUUID } from './stable-id';

type ListedGroup = IFoodItem['optionGroups'][number];
type Choice = Offer['extras'][number] | Offer['groups'][number]['items'][number];

export type PhotoOf = (stored: string | null, listed?: Pick<IFoodItem, 'imagePath'>) => string;

export function groupsFor(offer: Offer, listedItem: IFoodItem | undefined, photoOf: PhotoOf, changed: number) {
  const ourGroupOfKeptOption =
    changed & CHANGED.onlyOurOptions ? {} : (readSetting('incomplete_dishes')[offer.product.id] ?? {});
  const groups = compare(listedItem?.optionGroups ?? [], offeredGroups(offer));
  const ours = groups.ours.map(([{ ourId, max, ...group }, namesake]): ListedGroup => {
    const hasKeptOption = ({ options }: ListedGroup) => options.some(({ id }) => ourGroupOfKeptOption[id] === ourId);
    const findRenamedGroup = () => groups.others.find(hasKeptOption);
    const known = namesake ?? findRenamedGroup();
    const options = compare(known?.options ?? [], group.options);
    const others = options.others.filter(({ id }) => id in ourGroupOfKeptOption);
    const chosen = options.ours.map(([{ choice, ...option }, same]) => {
      const isPaused = same?.status === 'UNAVAILABLE' && !(changed & CHANGED.switched);
      return {
        ...option,
        status: availability(choice.available && !isPaused),
        price: { value: priceAt(IFOOD, choice) },
        imagePath: photoOf(choice.imagePath, same),
      };
    });
    const isExtrasGroup = ourId === 0;
    // Customers may choose all extras, so `max` must also count the extras that exist only at iFood (`others`).
    return { ...group, max: isExtrasGroup ? max + others.length : max, options: [...chosen, ...others] };
  });
  const others = groups.others.map((group) => {
    const wasOurs = group.id === groupIdFor(offer.product, group.name.trim().toLowerCase());
    return { ...group, options: group.options.filter(({ id }) => !wasOurs && ourGroupOfKeptOption[id] === null) };
  });
  return [...ours, ...others.filter(({ options }) => options.length > 0)];
}

/**
 * Pairs each of the dish's options in ZarnFood (`choice`) with iFood's option of the same name (`option`). `option` is
 * undefined if iFood has none.
 */
export const pairOptions = (offer: Offer, listedItem: IFoodItem) =>
  compare(listedItem.optionGroups, offeredGroups(offer)).ours.flatMap(([{ options }, group]) =>
    compare(group?.options ?? [], options).ours.map(([{ choice }, option]) => ({ choice, option })),
  );

/**
 * Pairs each of our groups or options with iFood's of the same name, if any. `others` are those that only iFood has.
 */
function compare<Listed extends { name: string }, Ours extends { name: string }>(listed: Listed[], ours: Ours[]) {
  const pairs = pairByName(listed, ours);
  return {
    ours: ours.map((row) => [row, pairs.find(([, known]) => known === row)?.[0]] as const),
    others: pairs.flatMap(([each, known]) => (known ? [] : each)),
  };
}

function offeredGroups({ product, groups, extras }: Offer) {
  const offered = withSeeds(groups).map(
    ([{ id: ourId, name, minSelections: min, maxSelections: max, items }, seed]) => {
      const options = optionsOf(items, 'option', `${product.id}-${seed}`);
      return { ourId, id: groupIdFor(product, seed), name, min, max, options };
    },
  );
  if (extras.length === 0) return offered;
  const extrasGroup = {
    ourId: 0, // these extras belong to no option group in ZarnFood
    id: getDeterministicUUID(`ifood-extragroup-${product.id}`),
    name: EXTRAS_GROUP,
    min: 0,
    max: extras.reduce((sum, { maxQuantity }) => sum + (maxQuantity || 1), 0),
    options: optionsOf(extras, 'extra', String(product.id)),
  };
  return [...offered, extrasGroup];
}

const groupIdFor = ({ id }: Offer['product'], seed: string) => getDeterministicUUID(`ifood-optiongroup-${id}-${seed}`);

const optionsOf = (choices: Choice[], kind: 'option' | 'extra', groupSeed: string) =>
  withSeeds(choices).map(([choice, seed]) => ({
    id: getDeterministicUUID(`ifood-${kind}-${groupSeed}-${seed}`),
    productId: getDeterministicUUID(`ifood-${kind}prod-${groupSeed}-${seed}`),
    name: choice.name,
    choice,
  }));

/**
 * Pairs each row with a unique text from which its id at iFood is made: "bebida", and "bebida-2" for a second "Bebida".
 */
function withSeeds<Row extends { name: string }>(rows: Row[]): [Row, string][] {
  const counts = new Map<string, number>();
  return rows.map((row) => {
    const name = row.name.trim().toLowerCase();
    const count = (counts.get(name) ?? 0) + 1;
    counts.set(name, count);
    return [row, count === 1 ? name : `${name}-${count}`];
  });
}
