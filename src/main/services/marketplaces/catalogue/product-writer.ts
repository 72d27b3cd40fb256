import { db } from '@main/db';
import { readSetting } from '@main/db/settings';
import { extraGroupItems, productExtras, products } from '@shared/db/schema';
import type { ExtraGroup, ExtraGroupItem, Product, ProductExtra } from '@shared/types/records';
import { CHANGED } from '@shared/types/values';
import { plain } from '@shared/utils/search';
import { eq } from 'drizzle-orm';

import { parseExternalCode, tieTo } from '../../menu/external-code';
import { type Priced, readExtraGroups, readExtras, saveExtraGroups, saveExtras } from '../../menu/product-options';
import { changesFor } from '../../sync/queued-changes';
import { enqueueAt, enqueueSwitchedOptions } from '../../sync/sync-queue';
import { type PricedTable, priceThere, readFormerPrices } from './former-prices';
import {
  EXTRAS_GROUP,
  type ListedGroup,
  type ListedOption,
  type ListedProduct,
  type Marketplace,
  type MenuSource,
} from './listed-menu';
import { othersThan } from './marketplaces';
import { ownPrice } from './offer';

interface Rules {
  from: MenuSource;
  /** Everything becomes as it is listed. Otherwise what is known keeps its own price and picture. */
  replace: boolean;
  /** For a product that isn't here, by what the marketplace knows it by. */
  numberFor: (tie: string) => number;
  /** Our references to the pictures, by their addresses. */
  pictures: Map<string, string>;
}

interface Place {
  categoryId: number;
  sortOrder: number;
}

type Known = Priced & { id: number; imagePath: string | null };

/** Makes a product here what a marketplace lists, as far as the marketplace has a say in it. */
export class ProductWriter {
  private readonly rules: Rules;
  /** What has changed here and isn't there yet is newer than what is listed, as `CHANGED` counts it. */
  private readonly ahead: Map<number, number>;
  /** Where else the product is sold that is being written: this marketplace says what is on sale, and not what it costs there. */
  private elsewhere: Marketplace[] = [];
  private readonly formerPrices: ReturnType<typeof readFormerPrices>;
  /** Until then, what it costs there may be what it cost here before somebody changed it. */
  private isTied = false;
  /** What somebody has done here is newer than what is listed, and reaches it. */
  private isRecognised = false;
  /** Options at iFood that still aren't here. */
  readonly onlyThere = readSetting('incomplete_dishes');

  constructor(rules: Rules) {
    this.rules = rules;
    this.formerPrices = readFormerPrices(rules.from.platform);
    const waiting = changesFor(rules.from.platform).filter(({ entityType }) => entityType === 'product');
    this.ahead = new Map(waiting.map(({ entityId, changed }) => [entityId, changed]));
  }

  save(listed: ListedProduct, known: Product | undefined, place: Place): number {
    this.elsewhere = known ? othersThan(this.rules.from).filter(({ tieOf, itemOf = tieOf }) => itemOf(known)) : [];
    const { tieOf, itemOf = tieOf } = this.rules.from;
    this.isTied = known !== undefined && tieOf(known) !== '';
    this.isRecognised = known !== undefined && itemOf(known) !== '';
    const id = known ? this.change(known, listed, place) : this.add(listed, place);
    if (this.isTied && this.hasChanged(known!, CHANGED.options | CHANGED.switched | CHANGED.soldOut)) return id;
    const stored = readExtraGroups(id);
    const extras = listed.extras ?? (this.rules.from.knowsExtras ? findExtrasGroup(listed.groups, stored) : undefined);
    const groups = listed.groups.filter((group) => group !== extras);
    const { switched } = saveExtraGroups(id, this.mergeGroups(groups, stored), 'import');
    enqueueSwitchedOptions(
      switched,
      this.elsewhere.map(({ platform }) => platform),
    );
    if (this.rules.from.knowsExtras) saveExtras(id, this.mergeExtras(extras, readExtras(id)), 'import');
    for (const { tie } of listed.groups.flatMap(({ options }) => options)) delete this.onlyThere[id]?.[tie ?? ''];
    return id;
  }

  private hasChanged({ id }: Product, what: number): boolean {
    return !this.rules.replace && ((this.ahead.get(id) ?? 0) & what) !== 0;
  }

  private add(listed: ListedProduct, place: Place): number {
    const { tie, description, externalCode, ninefoodItem } = listed;
    const id = this.rules.numberFor(tie);
    return db
      .insert(products)
      .values({ ...this.everything(listed), ...place, id, description: description ?? '', externalCode, ninefoodItem })
      .returning({ id: products.id })
      .get().id;
  }

  private change(known: Product, listed: ListedProduct, place: Place): number {
    const { id, integrationsAvailable } = known;
    const { platform, priceColumn } = this.rules.from;
    // No screen sets one for an option.
    const isMerged = !this.rules.replace;
    const isSet = isMerged && known[priceColumn] === listed.price;
    const isTypedFor = this.isRecognised && known[priceColumn] !== null;
    const isAskedNow = (this.isTied || isTypedFor) && this.hasChanged(known, CHANGED.price);
    const isSwitched = this.hasChanged(known, CHANGED.status);
    const hasNewText = this.isRecognised && this.hasChanged(known, CHANGED.text);
    // One that is kept off the marketplaces is off there whether or not the counter sells it.
    const isSoldOut = isMerged && !this.isRecognised && !known.available;
    const available = integrationsAvailable && !isSwitched && !isSoldOut ? listed.isAvailable : known.available;
    db.update(products)
      .set({
        ...this.columnsOf(listed, known, products),
        ...((isSet || isAskedNow) && { [priceColumn]: known[priceColumn] }),
        ...(!isMerged && place),
        ...(hasNewText ? { name: known.name } : { description: listed.description || undefined }),
        available,
        ninefoodItem: listed.ninefoodItem,
        externalCode: listed.externalCode && tieTo(known.externalCode, parseExternalCode(listed.externalCode)),
        updatedAt: new Date().toISOString(),
      })
      .where(eq(products.id, id))
      .run();
    if (isSoldOut && listed.isAvailable) enqueueAt(platform, id, 'product', CHANGED.status);
    if (available !== known.available)
      for (const other of this.elsewhere) enqueueAt(other.platform, id, 'product', CHANGED.status);
    return id;
  }

  private mergeGroups(listed: ListedGroup[], stored: (ExtraGroup & { items: ExtraGroupItem[] })[]) {
    return this.merge(listed, stored, ({ name, min, max, isRequired, options }, known) => {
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

  private mergeExtras({ max, options }: Partial<ListedGroup> = {}, stored: ProductExtra[]) {
    return this.merge(options ?? [], stored, (option, known) => ({
      ...this.columnsOf(option, known, productExtras),
      maxQuantity: Math.max(1, max ?? known?.maxQuantity ?? 1),
    }));
  }

  /** Those that aren't listed stay only where the menu is added to. */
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

  /** A row that has a price and a picture here takes only the marketplace's own price. */
  private columnsOf(listed: ListedOption, known: Known | undefined, table: PricedTable) {
    if (!known) return this.everything(listed);
    if (this.rules.replace) return { ...this.everything(listed), ...this.pricesElsewhere(listed, known) };
    const { name, price, isAvailable, picture } = listed;
    const former = this.isTied ? undefined : this.formerPrices(table, known.id);
    return {
      name,
      [this.rules.from.priceColumn]: priceThere(table, price, known.price, former),
      available: isAvailable,
      imagePath: known.imagePath || this.rules.pictures.get(picture ?? ''),
    };
  }

  private pricesElsewhere({ price }: ListedOption, known: Priced): Partial<Priced> {
    const keep = ({ priceColumn }: Marketplace) => [
      priceColumn,
      known[priceColumn] ?? ownPrice(known.price, price ?? 0),
    ];
    return Object.fromEntries(this.elsewhere.map(keep)) as Partial<Priced>;
  }

  private everything({ name, price, isAvailable, picture }: ListedOption) {
    return {
      name,
      [this.rules.from.priceColumn]: null,
      // Last: it is what the web menu's own price is.
      price: price ?? 0,
      available: isAvailable,
      imagePath: this.rules.pictures.get(picture ?? ''),
    };
  }
}

/** The loose extras are sent last, as one more group. One that was given their name here is a group all the same. */
export function findExtrasGroup(
  listed: ListedGroup[],
  stored: (ExtraGroup & { items: ExtraGroupItem[] })[],
): ListedGroup | undefined {
  const isSoNamed = ({ name }: { name: string }) => name.toLowerCase() === EXTRAS_GROUP.toLowerCase();
  const candidates = listed.filter(isSoNamed);
  const groups = stored.filter((group) => isSoNamed(group) && group.items.length > 0);
  return candidates.length > groups.length ? candidates.at(-1) : undefined;
}

/** Rows of the same name are the same, in whatever letters, and in their order where there are several. */
export function pairByName<Listed extends { name: string }, Stored extends { name: string }>(
  listed: Listed[],
  stored: Stored[],
): [Listed, Stored | undefined][] {
  const free = [...stored];
  return listed.map((each) => {
    const place = free.findIndex(({ name }) => plain(name.trim()) === plain(each.name.trim()));
    return [each, place < 0 ? undefined : free.splice(place, 1)[0]];
  });
}
