import { db } from '@main/db';
import type { ProductDetails } from '@shared/channels/menu';
import type { NewOrderExtra, NewOrderLine } from '@shared/channels/orders';
import { products } from '@shared/db/schema';
import type { Product } from '@shared/types/records';
import { roundToCents, sumMoney } from '@shared/utils/money';
import { plain } from '@shared/utils/search';
import { eq } from 'drizzle-orm';

import { readExtraGroups, readExtras } from '../menu/product-options';

/**
 * Returns the line with the current names and prices from ZarnFood's menu, because those from the AI model or an old
 * cart may be wrong. Dishes and extras keep the prices at which they are in `ordered`, the customer's current order.
 */
export function asOnTheMenu(line: NewOrderLine, ordered: NewOrderLine[] = []): NewOrderLine | undefined {
  const dish = findDish(line);
  if (!dish) return undefined;
  const before = ordered.filter(({ productId }) => productId === dish.id);
  const priceOf = (said: number, { name, price }: ChosenExtra): number => {
    const extras = before.flatMap((each) => each.extras ?? []).filter((each) => each.name === name);
    const orderedAt = extras.map((each) => each.price);
    const isFormerPrice = (each: number) =>
      !dish.options.some((option) => isSameName(option.name, name) && option.price === each);
    return [said, price].find((each) => orderedAt.includes(each)) ?? orderedAt.find(isFormerPrice) ?? price;
  };
  const chosen = findChosen(line, dish);
  return {
    ...line,
    productName: dish.name,
    unitPrice: before[0]?.unitPrice ?? dish.price,
    extras: line.extras?.map((extra, index) => {
      const { name } = chosen[index]!;
      return { ...extra, name, price: priceOf(extra.price, chosen[index]!) };
    }),
  };
}

export function soldOutOf(line: NewOrderLine): string[] {
  const dish = findDish(line);
  if (!dish) return [];
  const missing = missingChoices(line);
  const hasNoChoice = missing.length > 0 && missing.every(({ options }) => options.length === 0);
  if (!dish.available || hasNoChoice) return [dish.name];
  return findChosen(line, dish)
    .filter(({ options }) => options.length > 0 && !options.some(({ available }) => available))
    .map(({ name }) => `${dish.name} com ${name}`);
}

/** A choice that costs money and that an order line lacks, such as a pizza's size. */
export interface MissingChoice {
  product: string;
  group: string;
  /** How many more options must be chosen. */
  count: number;
  /** The options on sale. Empty if all have sold out. */
  options: Pick<Option, 'name' | 'price'>[];
}

/** Leaves out groups with a free option, because the AI model asks for those itself. */
export function missingChoices(line: NewOrderLine): MissingChoice[] {
  const dish = findDish(line);
  if (!dish) return [];
  return findIncompleteGroups(dish, findChosen(line, dish))
    .filter(({ group }) => isPaid(group))
    .map(({ group: { name: group, items }, count }) => {
      const options = items.filter(({ available }) => available);
      return { product: dish.name, group, count, options };
    });
}

type OptionGroup = ProductDetails['extraGroups'][number];

const leastChoices = ({ minSelections, required }: OptionGroup): number => Math.max(minSelections, Number(required));

const isPaid = ({ items }: OptionGroup): boolean => items.every(({ price }) => price > 0);

interface Option {
  name: string;
  price: number;
  available: boolean;
  /** Undefined for an extra that belongs to no group. */
  group?: OptionGroup;
}

interface Dish extends Product {
  groups: OptionGroup[];
  /** The options of all groups, and the extras without a group. */
  options: Option[];
}

function findDish({ productId }: NewOrderLine): Dish | undefined {
  const product = productId ? db.select().from(products).where(eq(products.id, productId)).get() : undefined;
  if (!product) return undefined;
  const groups = readExtraGroups(product.id).filter(({ items }) => items.length > 0);
  const inGroups = groups.flatMap((group) => group.items.map((item) => ({ ...item, group })));
  return { ...product, groups, options: [...readExtras(product.id), ...inGroups] };
}

interface ChosenExtra extends NewOrderExtra {
  /**
   * The option that is meant. It is listed several times if several groups have it, and not at all if the extra is only
   * a wish, such as "sem cebola".
   */
  options: Option[];
}

/**
 * Finds out which options the AI model means with a line's extras. An extra with an option's full name is that option. A
 * short name, such as "Grande" for "Grande (8 fatias)", only counts if it has the option's price, or if it has no price
 * and a required choice is still missing. Everything else is a wish: with "Calabresa", "catupiry" isn't a second flavour.
 */
function findChosen({ extras = [] }: NewOrderLine, dish: Dish): ChosenExtra[] {
  const chosen: ChosenExtra[] = extras.map((extra) => ({ ...extra, options: [] }));
  const lookUp = (ways: IsMeant[], optionsFor: (extra: ChosenExtra) => Option[]) => {
    for (const [index, extra] of chosen.entries())
      if (extra.options.length === 0) chosen[index] = choose(extra, findNamed(extra.name, optionsFor(extra), ways));
  };
  const withItsPrice = (extra: ChosenExtra) => dish.options.filter(({ price }) => price === extra.price);
  const findMissing = () => {
    const incomplete = findIncompleteGroups(dish, chosen).map(({ group }) => group);
    return dish.options.filter(({ group }) => group && incomplete.includes(group));
  };
  // Several groups may have the same option at different prices, so the extra's price and missing choices come first.
  lookUp(FULL_NAME, withItsPrice);
  lookUp(FULL_NAME, findMissing);
  lookUp(FULL_NAME, () => dish.options);
  lookUp(SHORT_NAME, (extra) => (extra.price > 0 ? withItsPrice(extra) : []));
  lookUp(SHORT_NAME, (extra) => (extra.price > 0 ? [] : findMissing()));
  return chosen;
}

function choose(extra: ChosenExtra, found: Option[]): ChosenExtra {
  const option = found.at(-1);
  if (!option) return extra;
  // Keep the group's name in "Deseja ketchup?: Não", because the kitchen doesn't know what "Não" means.
  const name = areSame(wordsOf(extra.name), wordsOf(withGroup(option))) ? extra.name : option.name;
  return { ...extra, name, price: option.price, options: found.filter(({ price }) => price === option.price) };
}

/** Finds the groups from which more options must be chosen, and how many more. */
function findIncompleteGroups(dish: Dish, chosen: ChosenExtra[]): { group: OptionGroup; count: number }[] {
  // Each option counts for one group only, because both halves of a pizza may have the same flavours. Options that fit
  // the fewest groups are counted first.
  const groupsFor = ({ options }: ChosenExtra) =>
    options.filter(({ group }) => group && leastChoices(group) > 0).length;
  const uncounted = chosen.map((extra) => ({ ...extra })).toSorted((one, other) => groupsFor(one) - groupsFor(other));
  // The AI model may have written a choice in other words. So a wish counts for the choices that its price would pay.
  let paidForWishes = sumMoney(chosen.map((extra) => (extra.options.length > 0 ? 0 : extra.price * extra.quantity)));
  const costsNothing = [dish, ...chosen].every(({ price }) => price === 0);
  const incomplete = dish.groups.flatMap((group) => {
    const { required, items } = group;
    const ofGroup = uncounted.filter(({ options }) => options.some((option) => option.group === group));
    let count = leastChoices(group);
    for (const extra of ofGroup) {
      const counted = Math.min(count, extra.quantity);
      extra.quantity -= counted;
      count -= counted;
    }
    const cheapest = Math.min(...items.map(({ price }) => price));
    const paid = cheapest > 0 ? Math.min(count, Math.floor(roundToCents(paidForWishes / cheapest))) : 0;
    paidForWishes -= paid * cheapest;
    // Staff may have set a minimum without marking the group as required. Then it is optional, unless the customer has
    // begun to choose, or gets the dish for nothing.
    const isNeeded = required || ofGroup.length > 0 || costsNothing;
    return isNeeded && count > paid ? [{ group, count: count - paid }] : [];
  });
  // Staff may not have marked a pizza's sizes as required. Without a size, the pizza would cost nothing.
  const unmarked = costsNothing && !incomplete.some(({ group }) => isPaid(group)) && dish.groups.find(isPaid);
  return unmarked ? [...incomplete, { group: unmarked, count: 1 }] : incomplete;
}

type IsMeant = (said: string, option: Option) => boolean;

/** Finds the option with the first way of comparing names that fits any. If it fits different options, none is meant. */
function findNamed(said: string, options: Option[], ways: IsMeant[]): Option[] {
  const found = ways
    .map((isMeant) => options.filter((option) => isMeant(said, option)))
    .find(({ length }) => length > 0);
  return found?.every(({ name }) => isSameName(name, found[0]!.name)) ? found : [];
}

const FULL_NAME: IsMeant[] = [
  (said, { name }) => isSameName(said, name),
  (said, { name }) => areSame(wordsOf(said), wordsOf(name)),
  (said, option) => areSame(wordsOf(said), wordsOf(withGroup(option))),
];

const SHORT_NAME: IsMeant[] = [
  (said, { name, group }) => areSame(ownWords(said, group), ownWords(name.replace(/\(.*?\)/g, ''), group)),
  (said, { name, group }) => {
    const words = ownWords(said, group);
    return words.length > 0 && areSame(words, ownWords(name, group).slice(0, words.length));
  },
];

/** The option's name after its group's name, as in "Tamanho Grande". The AI model's menu has a group for all extras. */
const withGroup = ({ name, group }: Option): string => `${group?.name ?? 'Adicionais'} ${name}`;

const isSameName = (one: string, other: string): boolean => plain(one.trim()) === plain(other.trim());

/** Also true for "500 ml" and "500ml". */
const areSame = (words: string[], others: string[]): boolean => words.length > 0 && words.join('') === others.join('');

/** Returns a name's words, without "de" and "com": "Borda catupiry" is "Borda de catupiry". */
const wordsOf = (name: string): string[] =>
  (plain(name).match(/[\p{L}\p{N}]+/gu) ?? []).filter((word) => word !== 'de' && word !== 'com');

/** Returns a name's words without its group's name: "Borda de catupiry" is "catupiry" in the group "Borda". */
function ownWords(name: string, group?: OptionGroup): string[] {
  const [words, ofGroup] = [wordsOf(name), wordsOf(group?.name ?? '')];
  return ofGroup.every((word, place) => word === words[place]) ? words.slice(ofGroup.length) : words;
}
