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
 * Returns the option groups to send with a dish. iFood deletes options that aren't sent, such as those that staff have
 * deleted in ZarnFood. Options that only iFood had when the menus were matched must stay there, so they are sent back.
 * The setting `incomplete_dishes` lists them.
 */
export function groupsFor(offer: Offer, listedItem: IFoodItem | undefined, photoOf: PhotoOf, changed: number) {
  // For each option that exists only at iFood, this holds the id of our group that it belongs to. The id is null if the
  // whole group exists only at iFood.
  const onlyAtIfood =
    changed & CHANGED.onlyOurOptions ? {} : (readSetting('incomplete_dishes')[offer.product.id] ?? {});
  const groups = compare(listedItem?.optionGroups ?? [], offeredGroups(offer));
  const ours = groups.ours.map(([{ ourId, max, ...group }, namesake]): ListedGroup => {
    // True if iFood still lists our group under an older name. One of the options in iFood's group then belongs to our
    // group, according to `onlyAtIfood`.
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
    // Extras that belong to no group in ZarnFood are sent to iFood as one more group, with the `ourId` 0. Its `max` is
    // the sum of the single extras' limits. Each extra that exists only at iFood adds one.
    return { ...group, max: ourId ? max : max + others.length, options: [...chosen, ...others] };
  });
  const others = groups.others.map((group) => {
    // True if the group comes from ZarnFood: we compute such a group's id from its name. Our menu no longer has a group
    // of this name, so the old one isn't sent back, and iFood deletes it.
    const wasOurs = group.id === groupIdFor(offer.product, group.name.trim().toLowerCase());
    return { ...group, options: group.options.filter(({ id }) => !wasOurs && onlyAtIfood[id] === null) };
  });
  return [...ours, ...others.filter(({ options }) => options.length > 0)];
}

/**
 * Each of the dish's options in ZarnFood (`choice`), with the one of the same name at iFood (`option`), if there is
 * one.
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
 * The dish's groups and options in iFood's form. Their ids are computed from their names, so that they are the same
 * each time the dish is sent.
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
    ourId: 0, // loose extras are no option group in our menu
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
 * Gives each row a text to compute its id from: its name, and a number from the second row of the same name on. A
 * combo's two groups "Bebida" become "bebida" and "bebida-2".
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
