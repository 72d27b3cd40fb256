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

/**
 * Returns the photo to send for a dish or an option: its path at iFood, or an empty text for no photo. `stored` is the
 * photo in ZarnFood, and `listed` the item or option as iFood has it.
 */
export type PhotoOf = (stored: string | null, listed?: Pick<IFoodItem, 'imagePath'>) => string;

/**
 * Returns the option groups to send with a dish. iFood deletes all options that aren't sent. So options that exist only
 * at iFood are sent back, too, if the setting `incomplete_dishes` lists them.
 */
export function groupsFor(offer: Offer, listedItem: IFoodItem | undefined, photoOf: PhotoOf, changed: number) {
  // The options that exist only at iFood, by id. The value is the id of our option group that the option belongs to, or
  // null if the whole group exists only at iFood.
  const onlyAtIfood =
    changed & CHANGED.onlyOurOptions ? {} : (readSetting('incomplete_dishes')[offer.product.id] ?? {});
  const groups = compare(listedItem?.optionGroups ?? [], offeredGroups(offer));
  const ours = groups.ours.map(([{ ourId, max, ...group }, namesake]): ListedGroup => {
    // A group that staff have renamed in ZarnFood has its old name at iFood. We can recognise it only if it contains an
    // option that exists only at iFood, because `onlyAtIfood` holds our group's id for such an option.
    const isRenamed = ({ options }: ListedGroup) => options.some(({ id }) => onlyAtIfood[id] === ourId);
    const known = namesake ?? groups.others.find(isRenamed);
    const options = compare(known?.options ?? [], group.options);
    const others = options.others.filter(({ id }) => id in onlyAtIfood);
    const chosen = options.ours.map(([{ choice, ...option }, same]) => {
      const isPaused = same?.status === 'UNAVAILABLE' && !(changed & CHANGED.switched);
      return {
        ...option,
        status: availability(choice.available && !isPaused),
        price: { value: priceAt(IFOOD, choice) },
        imagePath: photoOf(choice.imagePath, same),
      };
    });
    // Extras without a group are sent to iFood as one group, whose `ourId` is 0. Customers may choose all of them, so
    // each extra that exists only at iFood raises the group's `max` by one.
    return { ...group, max: ourId ? max : max + others.length, options: [...chosen, ...others] };
  });
  const others = groups.others.map((group) => {
    // True if ZarnFood created this group at iFood: the group has the id that ZarnFood computes from the name. The dish
    // no longer has a group of this name in ZarnFood, so the group isn't sent back, and iFood deletes it.
    const wasOurs = group.id === groupIdFor(offer.product, group.name.trim().toLowerCase());
    return { ...group, options: group.options.filter(({ id }) => !wasOurs && onlyAtIfood[id] === null) };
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

/**
 * The dish's groups and options in iFood's form. Their ids are computed from the dish's id and their names, so that
 * each request for the dish contains the same ids.
 */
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
 * Returns a unique text for each row, from which the row's id is computed. For example, a combo's two groups "Bebida"
 * get the texts "bebida" and "bebida-2".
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
