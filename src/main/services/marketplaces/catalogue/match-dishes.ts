import { db } from '@main/db';
import { categories, products } from '@shared/db/schema';
import type { Product } from '@shared/types/records';
import { groupBy } from '@shared/utils/group-by';
import { plain } from '@shared/utils/search';
import { asc, eq } from 'drizzle-orm';

import { getDisplayExternalCode, ownCode } from '../../menu/external-code';
import { isOnTheMenu } from '../../menu/on-the-menu';
import type { ListedCategory, ListedProduct, MenuSource } from './listed-menu';

type Pair = [ListedProduct, Product];

interface Options {
  /** Ids of marketplace items whose dishes staff have deleted in ZarnFood. They aren't matched with newer dishes. */
  deleted?: ReadonlySet<string>;
  matchesNamesakesInOrder?: boolean;
  codesMayBeOurIds?: boolean;
}

export function matchDishes(menu: ListedCategory[], source: MenuSource, options: Options) {
  const { sourceIdOf, matchedItemOf = sourceIdOf, deletedItemKey = String, platform } = source;
  const { deleted, matchesNamesakesInOrder, codesMayBeOurIds } = options;
  let listed = menu.flatMap(({ name: category, products: dishes }) =>
    dishes.map((product) => {
      const code = getDisplayExternalCode(product.externalCode ?? null) ?? product.sourceId;
      return { product, signs: signsOf(product, { sourceId: product.sourceId, code, category }) };
    }),
  );
  let free = readDishes().map(({ product, category }) => {
    // 99Food never gets the codes that staff type, so its menu can't contain them.
    const typed = platform === 'ninefood' ? undefined : ownCode(product.externalCode);
    const code = typed ?? (codesMayBeOurIds ? String(product.id) : '');
    return { product, signs: signsOf(product, { sourceId: matchedItemOf(product), code, category }) };
  });
  const match = (sign: (signs: Signs) => string, takesFirst = false) => {
    const listedBySign = groupBy(listed, ({ signs }) => sign(signs));
    const dishesBySign = groupBy(free, ({ signs }) => sign(signs));
    const pairs = [...listedBySign].flatMap(([key, entries]): Pair[] => {
      const dishes = dishesBySign.get(key) ?? [];
      if (!key || (!takesFirst && (entries.length > 1 || dishes.length > 1))) return [];
      return entries.slice(0, dishes.length).map(({ product }, place) => [product, dishes[place]!.product]);
    });
    const taken = new Set<unknown>(pairs.flat());
    listed = listed.filter(({ product }) => !taken.has(product));
    free = free.filter(({ product }) => !taken.has(product));
    return pairs;
  };

  const tied = match(({ sourceId }) => sourceId);
  listed = listed.filter(({ signs }) => !deleted?.has(deletedItemKey(signs.sourceId)));
  const found = match(({ code, name }) => JSON.stringify([code, name]));
  const codes = new Set(free.map(({ signs }) => signs.code));
  const differentlyNamed = listed.filter(({ signs }) => codes.has(signs.code));
  const areCodesOurs = found.length > differentlyNamed.length;
  const byPlace = ({ category, name }: Signs) => JSON.stringify([category, name]);
  const byName = ({ name }: Signs) => name;
  found.push(...match(byPlace), ...match(byName), ...match(({ name, price }) => JSON.stringify([name, price])));
  if (matchesNamesakesInOrder) found.push(...match(byPlace, true), ...match(byName, true));
  else if (areCodesOurs) found.push(...match(({ code }) => code));

  const names = new Set(free.map(({ signs }) => signs.name));
  const left = (isUnclearOne: boolean) =>
    listed.filter(({ signs }) => names.has(signs.name) === isUnclearOne).map(({ product }) => product);
  return { tied, found, unknown: left(false), unclear: left(true) };
}

type Signs = ReturnType<typeof signsOf>;

const signsOf = (
  { name, price }: { name: string; price: number | null },
  { sourceId, code, category }: { sourceId: string; code: string; category: string },
) => ({ sourceId, code, name: plain(name.trim()), category: plain(category.trim()), price });

const readDishes = () =>
  db
    .select({ product: products, category: categories.name })
    .from(products)
    .innerJoin(categories, eq(categories.id, products.categoryId))
    .where(isOnTheMenu)
    .orderBy(asc(products.id))
    .all();
