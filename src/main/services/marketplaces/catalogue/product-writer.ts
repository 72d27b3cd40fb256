/*
 * Writes the products of an imported menu into ZarnFood's tables, with their option groups and
 * ungrouped extras. `save` handles one product at a time: it first notes how the product relates
 * to this and the other marketplaces, then writes the product row, then its options. The helpers
 * read those notes from fields, so they are valid only during that `save`. Listed options are
 * paired with stored ones by name, and `replace` decides whether stored data or the listing wins.
 * When merging, changes still queued for the marketplace can keep the listing from overwriting the
 * stored values.
 */
import { db } from '@main/db';
import { readSetting } from '@main/db/settings';
import { extraGroupItems, productExtras, products } from '@shared/db/schema';
import type { ExtraGroup, ExtraGroupItem, Product, ProductExtra } from '@shared/types/records';
import { CHANGED } from '@shared/types/values';
import { plain } from '@shared/utils/search';
import { eq } from 'drizzle-orm';

import { parseExternalCode, withIfoodIds } from '../../menu/external-code';
import { type Priced, readExtraGroups, readExtras, saveExtraGroups, saveExtras } from '../../menu/product-options';
import { changesFor } from '../../sync/queued-changes';
import { enqueueAt, enqueueSwitchedOptions } from '../../sync/sync-queue';
import { specialPriceFromListing, type PricedTable, readFormerPrices } from './former-prices';
import {
  EXTRAS_GROUP,
  type ListedGroup,
  type ListedOption,
  type ListedProduct,
  type Marketplace,
  type MenuSource,
} from './listed-menu';
import { othersThan } from './marketplaces';
import { priceUnlessGeneral } from './offer';

interface Rules {
  from: MenuSource;
  /**
   * True: the imported menu replaces ZarnFood's. False: it is merged into ZarnFood's, and known products keep their
   * price and photo.
   */
  replace: boolean;
  /** Chooses the id of a new product. `sourceId` is the product's id at the marketplace. */
  idFor: (sourceId: string) => number;
  /** The names of the stored photos, by the URLs from which they were downloaded. */
  pictures: Map<string, string>;
}

/**
 * Written for new products, and for known ones only with `replace`. A merge leaves a known product
 * in its category and position.
 */
interface Place {
  categoryId: number;
  sortOrder: number;
}

type Known = Priced & { id: number; imagePath: string | null };

export class ProductWriter {
  private readonly rules: Rules;
  private readonly unsent: Map<number, number>;
  private readonly formerPrices: ReturnType<typeof readFormerPrices>;
  /**
   * Read once. `saveOptions` removes entries from this object in memory only; the class doesn't
   * write the setting.
   */
  readonly onlyAtIfood = readSetting('incomplete_dishes');

  /** The marketplaces that also sell the product being saved, apart from the one whose menu is being imported. */
  private otherMarketplaces: Marketplace[] = [];
  /**
   * True if `sourceIdOf` found an id in the product's row as it was before this import. A new
   * product has none.
   */
  private getsOurChanges = false;
  /** True if the product being saved was matched with an item of this marketplace before this import. */
  private wasMatched = false;

  constructor(rules: Rules) {
    this.rules = rules;
    this.formerPrices = readFormerPrices(rules.from.platform);
    const waiting = changesFor(rules.from.platform).filter(({ entityType }) => entityType === 'product');
    // Maps a product's id to the bit mask of its queued changes, which `keepsUnsent` tests.
    this.unsent = new Map(waiting.map(({ entityId, changed }) => [entityId, changed]));
  }

  /** Updates the product `known`, or adds a new one. Returns the product's id in ZarnFood. */
  save(listed: ListedProduct, known: Product | undefined, place: Place): number {
    const { from } = this.rules;
    const { sourceIdOf, matchedItemOf = sourceIdOf, listsUngroupedExtras } = from;
    // These three fields must be set before `change`, `add` and `saveOptions` run, because they
    // still hold the values of the previous product.
    this.otherMarketplaces = known
      ? othersThan(from).filter((other) => (other.matchedItemOf ?? other.sourceIdOf)(known) !== '')
      : [];
    this.getsOurChanges = known !== undefined && sourceIdOf(known) !== '';
    this.wasMatched = known !== undefined && matchedItemOf(known) !== '';
    const id = known ? this.change(known, listed, place) : this.add(listed, place);
    const hasUnsentOptions =
      known && this.keepsUnsent(known, CHANGED.options | CHANGED.switched | CHANGED.optionsOffSale);
    // The stored options are newer than the listing here, so they must not be overwritten. With
    // `replace`, `keepsUnsent` is false and the options are saved anyway.
    if (this.getsOurChanges && hasUnsentOptions) return id;
    this.saveOptions(id, listed, listsUngroupedExtras);
    return id;
  }

  private saveOptions(id: number, listed: ListedProduct, listsUngroupedExtras: boolean): void {
    const stored = readExtraGroups(id);
    const extras =
      listed.extras ?? (listsUngroupedExtras ? findGroupOfUngroupedExtras(listed.groups, stored) : undefined);
    // The group that stands for the ungrouped extras is taken out, or its options would be stored
    // twice: as a group and as extras.
    const groups = listed.groups.filter((group) => group !== extras);
    const { switched } = saveExtraGroups(id, this.mergeGroups(groups, stored), 'keepMarketplacePrices');
    // The other marketplaces that sell this product must also learn of the switched options. The
    // one being imported isn't among them.
    enqueueSwitchedOptions(
      switched,
      this.otherMarketplaces.map(({ platform }) => platform),
    );
    if (listsUngroupedExtras) saveExtras(id, this.mergeExtras(extras, readExtras(id)), 'keepMarketplacePrices');
    // These options now exist in ZarnFood too, so they no longer count as being only on iFood's
    // menu.
    for (const { sourceId } of listed.groups.flatMap(({ options }) => options))
      delete this.onlyAtIfood[id]?.[sourceId ?? ''];
  }

  private keepsUnsent({ id }: Product, part: number): boolean {
    // A product without queued changes has the mask 0, so nothing of it is kept.
    return !this.rules.replace && ((this.unsent.get(id) ?? 0) & part) !== 0;
  }

  private add(listed: ListedProduct, place: Place): number {
    const { sourceId, description, externalCode, ninefoodItem } = listed;
    const id = this.rules.idFor(sourceId);
    return db
      .insert(products)
      .values({ ...this.everything(listed), ...place, id, description: description ?? '', externalCode, ninefoodItem })
      .returning({ id: products.id })
      .get().id;
  }

  private change(known: Product, listed: ListedProduct, place: Place): number {
    const { id } = known;
    const { platform, priceColumn } = this.rules.from;
    // If staff's new text is still queued, the stored name overrides the listed one and the
    // description isn't touched. An empty listed description is passed as undefined, which Drizzle
    // leaves out of the update.
    const hasNewText = this.wasMatched && this.keepsUnsent(known, CHANGED.text);
    const isSoldOutAtFirstMatch = this.isSoldOutAtFirstMatch(known);
    const available = this.takesListedState(known) ? listed.isAvailable : known.available;
    db.update(products)
      .set({
        ...this.columnsOf(listed, known, products),
        ...(this.keepsStoredPrice(known, listed) && { [priceColumn]: known[priceColumn] }),
        ...(this.rules.replace && place),
        ...(hasNewText ? { name: known.name } : { description: listed.description || undefined }),
        available,
        ninefoodItem: listed.ninefoodItem,
        externalCode: listed.externalCode && withIfoodIds(known.externalCode, parseExternalCode(listed.externalCode)),
        updatedAt: new Date().toISOString(),
      })
      .where(eq(products.id, id))
      .run();
    // The product stays off sale in ZarnFood although the marketplace still sells it, so the
    // marketplace is sent the status.
    if (isSoldOutAtFirstMatch && listed.isAvailable) enqueueAt(platform, id, 'product', CHANGED.status);
    if (available !== known.available)
      for (const other of this.otherMarketplaces) enqueueAt(other.platform, id, 'product', CHANGED.status);
    return id;
  }

  /**
   * Decides whether the stored price outlasts the one from `columnsOf`. Example: 48 is stored for
   * this marketplace, the listing says 50, and the product was matched before. If a price change
   * is queued, 48 stays; otherwise `columnsOf` decides. A stored price equal to the listed one
   * stays in any merge.
   */
  private keepsStoredPrice(known: Product, listed: ListedProduct): boolean {
    if (this.rules.replace) return false;
    const storedPrice = known[this.rules.from.priceColumn];
    const isAlreadyRight = storedPrice === listed.price;
    const isSetForMarketplace = this.wasMatched && storedPrice !== null;
    const mayBeNewer = this.getsOurChanges || isSetForMarketplace;
    return isAlreadyRight || (mayBeNewer && this.keepsUnsent(known, CHANGED.price));
  }

  /** True if the marketplace's menu decides whether the product is on sale in ZarnFood. */
  private takesListedState(known: Product): boolean {
    // A product that staff keep off the marketplaces is off sale there. That must not take it off sale at the counter.
    if (!known.integrationsAvailable) return false;
    // With `replace`, neither check can hold, so the listing decides.
    return !this.keepsUnsent(known, CHANGED.status) && !this.isSoldOutAtFirstMatch(known);
  }

  /**
   * At a first match, the listing can't know that the product is off sale in ZarnFood. So a merge
   * keeps it off sale.
   */
  private isSoldOutAtFirstMatch({ available }: Product): boolean {
    return !this.rules.replace && !this.wasMatched && !available;
  }

  private mergeGroups(listed: ListedGroup[], stored: (ExtraGroup & { items: ExtraGroupItem[] })[]) {
    return this.merge(listed, stored, ({ name, min, max, isRequired, options }, known) => {
      // Fills in limits that the listing lacks. Example: 1 to 3 selections are stored and the
      // listing gives no limits. A merge keeps 1 and 3, while `replace` falls back to 0 and 1.
      const limits = this.rules.replace ? undefined : known;
      const items = this.merge(options, known?.items ?? [], (option, item) =>
        this.columnsOf(option, item, extraGroupItems),
      );
      return {
        name,
        minSelections: min ?? limits?.minSelections ?? 0,
        maxSelections: Math.max(1, max ?? limits?.maxSelections ?? 1),
        required: isRequired ?? Boolean(min),
        items,
      };
    });
  }

  /**
   * The group's `max` applies to each extra. Without a group of extras, the default `{}` gives an
   * empty list of options.
   */
  private mergeExtras({ max, options }: Partial<ListedGroup> = {}, stored: ProductExtra[]) {
    return this.merge(options ?? [], stored, (option, known) => ({
      ...this.columnsOf(option, known, productExtras),
      maxQuantity: Math.max(1, max ?? known?.maxQuantity ?? 1),
    }));
  }

  /**
   * Builds the full list of rows to save. Example: A and B are stored, B and C are listed. A merge
   * returns A with only its id, so none of its columns change, then B with its id, then C without
   * one, as a new row. With `replace`, A is left out.
   */
  private merge<Listed extends { name: string }, Stored extends { id: number; name: string }, Columns extends object>(
    listed: Listed[],
    stored: Stored[],
    columnsOf: (listed: Listed, known?: Stored) => Columns,
  ): (Partial<Columns> & { id?: number })[] {
    const pairs = pairByName(listed, stored);
    const merged = pairs.map(([each, known]) => ({ ...columnsOf(each, known), id: known?.id }));
    const listedRows = new Set(pairs.map(([, known]) => known));
    const others = this.rules.replace ? [] : stored.filter((row) => !listedRows.has(row));
    return [...others.map(({ id }) => ({ id }) as Partial<Columns> & { id: number }), ...merged];
  }

  /**
   * Has three cases: a new row takes everything from the listing, `replace` does too but protects
   * the prices at other marketplaces, and a merge leaves the general price alone and writes only
   * this marketplace's price. A stored photo wins over the listed one when merging.
   */
  private columnsOf(listed: ListedOption, known: Known | undefined, table: PricedTable) {
    if (!known) return this.everything(listed);
    if (this.rules.replace) return { ...this.everything(listed), ...this.pricesElsewhere(listed, known) };
    const { name, price, isAvailable, picture } = listed;
    const former = this.getsOurChanges ? undefined : this.formerPrices(table, known.id);
    return {
      name,
      [this.rules.from.priceColumn]: specialPriceFromListing(table, { listed: price, general: known.price, former }),
      available: isAvailable,
      imagePath: known.imagePath || this.rules.pictures.get(picture ?? ''),
    };
  }

  /**
   * `replace` overwrites the general price, which would also change the price at marketplaces
   * without their own. Example: the general price goes from 50 to 55. A marketplace with no price
   * of its own gets 50 stored, one with 52 keeps 52. If the general price stays 50, null is
   * stored.
   */
  private pricesElsewhere({ price }: ListedOption, known: Priced): Partial<Priced> {
    const keep = ({ priceColumn }: Marketplace) => [
      priceColumn,
      known[priceColumn] ?? priceUnlessGeneral(known.price, price ?? 0),
    ];
    return Object.fromEntries(this.otherMarketplaces.map(keep)) as Partial<Priced>;
  }

  private everything({ name, price, isAvailable, picture }: ListedOption) {
    return {
      name,
      [this.rules.from.priceColumn]: null,
      // For the web menu, `priceColumn` is `price`. So this line must overwrite the null above.
      price: price ?? 0,
      available: isAvailable,
      imagePath: this.rules.pictures.get(picture ?? ''),
    };
  }
}

/**
 * Tells the ungrouped extras from real groups of the same name by counting. Example: one such
 * group is listed and none is stored, so it holds the extras. If one is stored too, it is that
 * group, and the result is undefined. With two listed and one stored, the last listed one holds
 * the extras.
 */
export function findGroupOfUngroupedExtras(
  listed: ListedGroup[],
  stored: (ExtraGroup & { items: ExtraGroupItem[] })[],
): ListedGroup | undefined {
  const isNamesake = ({ name }: { name: string }) => name.toLowerCase() === EXTRAS_GROUP.toLowerCase();
  const candidates = listed.filter(isNamesake);
  const groups = stored.filter((group) => isNamesake(group) && group.items.length > 0);
  return candidates.length > groups.length ? candidates.at(-1) : undefined;
}

/**
 * Pairs each row of the marketplace's menu with our stored row of the same name. Rows with equal names are paired in
 * order.
 */
export function pairByName<Listed extends { name: string }, Stored extends { name: string }>(
  listed: Listed[],
  stored: Stored[],
): [Listed, Stored | undefined][] {
  // A copy, because each match is removed from it so that no row is paired twice. If "Bacon" is
  // listed twice but stored once, the second gets undefined.
  const free = [...stored];
  return listed.map((each) => {
    const place = free.findIndex(({ name }) => plain(name.trim()) === plain(each.name.trim()));
    return [each, place < 0 ? undefined : free.splice(place, 1)[0]];
  });
}
