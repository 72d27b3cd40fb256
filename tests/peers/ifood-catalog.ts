/*
 * Answers catalogue requests from a menu held in memory. A table of routes leads to handlers that
 * read or change one shared tree of categories, items, option groups and options. An uploaded item
 * arrives as flat lists linked by ids and is joined into that tree, while smaller changes are
 * written onto the objects already in it. Batch changes take effect at once, but their results are
 * stored under an id for a later request. Photos go to a separate shelf, whose own routes are
 * passed on through `openRoutes`.
 */
import { randomUUID } from 'node:crypto';

import { paint, PictureShelf } from './picture';
import type { Answer, Route } from './stand-in';

type Availability = 'AVAILABLE' | 'UNAVAILABLE';

export interface IfoodOption {
  id: string;
  productId: string;
  name: string;
  status: Availability;
  price?: { value: number };
  imagePath?: string;
}

export interface IfoodItem {
  id: string;
  productId: string;
  externalCode?: string;
  name: string;
  description?: string;
  status: Availability;
  price?: { value?: number; originalValue?: number };
  /**
   * The photo's path without the server's address, as in iFood's own responses. So the hub can't download the photo.
   */
  imagePath?: string;
  index?: number;
  optionGroups: { id: string; name: string; min: number; max: number; options: IfoodOption[] }[];
}

export interface IfoodCategory {
  id: string;
  name: string;
  status: Availability;
  items: IfoodItem[];
}

/** The request that creates or replaces an item, together with its product, option groups and options. */
interface ItemUpload {
  item: { id: string; productId: string; categoryId: string; externalCode: string } & Pick<
    IfoodItem,
    'status' | 'price' | 'index'
  >;
  /**
   * Holds the item's own product and also the products of its options, which supply their names
   * and photos. Only the item's own product is read for `optionGroups`, which gives the limits and
   * the order of the groups.
   */
  products: {
    id: string;
    name: string;
    description?: string;
    imagePath?: string;
    optionGroups?: { id: string; min: number; max: number }[];
  }[];
  optionGroups: { id: string; name: string; optionIds: string[] }[];
  options: Pick<IfoodOption, 'id' | 'productId' | 'status' | 'price'>[];
}

/**
 * Changes every item that has this external code. A field that isn't sent leaves the item's value
 * as it was.
 */
interface BatchEntry {
  externalCode: string;
  price?: { value: number };
  status?: Availability;
}

const MERCHANT = '/catalog/v2.0/merchants/{merchant}';
const DONE: Answer = { status: 204 };
const refuse = (status: number, message: string): Answer => ({ status, body: { error: { message } } });
const conflictWith = (id: string): Answer => ({
  status: 409,
  body: { error: { message: 'Conflict', conflictingResources: [id] } },
});

/** Stands in for a store's menu at iFood. Tests may read and change `categories` directly. */
export class IfoodCatalog {
  categories: IfoodCategory[] = [];
  readonly catalogId = randomUUID();
  private readonly pictures: PictureShelf;
  /**
   * A function rather than a string, so the address is read when a photo is stored, not when the
   * catalogue is constructed.
   */
  private readonly url: () => string;
  private readonly batches = new Map<string, object>();

  constructor(url: () => string) {
    this.url = url;
    this.pictures = new PictureShelf(url);
  }

  /**
   * Builds a new array on each call, but with the menu's own item objects. Changing an item
   * therefore changes the menu, while adding to or removing from this array doesn't.
   */
  get items(): IfoodItem[] {
    return this.categories.flatMap(({ items }) => items);
  }

  /** Stores a photo and returns its path. To download the photo, a test puts the stand-in's address before the path. */
  private keepPicture = (bytes: Buffer): string => this.pictures.keep(bytes).slice(this.url().length + 1);

  /** Fills the store with a menu that was typed into iFood's own page. */
  fillWithSample(): void {
    const option = (name: string, value: number): IfoodOption => ({
      id: randomUUID(),
      productId: randomUUID(),
      name,
      status: 'AVAILABLE',
      price: { value },
    });
    // `fields` is spread last, so it replaces the defaults: Calabresa becomes UNAVAILABLE although
    // items start as AVAILABLE.
    const item = (name: string, value: number, fields: Partial<IfoodItem> = {}): IfoodItem => ({
      id: randomUUID(),
      productId: randomUUID(),
      name,
      status: 'AVAILABLE',
      price: { value },
      imagePath: this.keepPicture(paint(name)),
      optionGroups: [],
      ...fields,
    });
    // With `min` and `max` both 1, exactly one crust has to be chosen, so having none is an option
    // of its own with price 0.
    const crust = {
      id: randomUUID(),
      name: 'Borda',
      min: 1,
      max: 1,
      options: [option('Sem borda', 0), option('Catupiry', 8)],
    };
    const extras = { id: randomUUID(), name: 'Adicionais', min: 0, max: 3, options: [option('Bacon', 6)] };
    // Replaces the whole menu. A second call creates new ids, so ids read earlier no longer match
    // anything.
    this.categories = [
      {
        id: randomUUID(),
        name: 'Pizzas',
        status: 'AVAILABLE',
        items: [
          item('Margherita', 52.9, { description: 'Molho, muçarela e manjericão', optionGroups: [crust, extras] }),
          item('Calabresa', 49.9, { status: 'UNAVAILABLE', externalCode: 'PIZ-CAL' }),
        ],
      },
      { id: randomUUID(), name: 'Bebidas', status: 'AVAILABLE', items: [item('Guaraná 2L', 14)] },
    ];
  }

  /**
   * After the request, a handler gets the values of the path's placeholders in order, so the
   * merchant comes first. None of the handlers uses the merchant, because one instance holds one
   * menu.
   */
  readonly routes: Record<string, Route> = {
    [`GET ${MERCHANT}/catalogs`]: () => ({ status: 200, body: [{ catalogId: this.catalogId, status: 'AVAILABLE' }] }),
    [`GET ${MERCHANT}/catalogs/{catalog}/categories`]: ({ path }) => {
      // `path` still contains the query string here. Without this parameter the categories are
      // sent with no `items` key at all, since spreading `false` adds nothing.
      const withItems = path.includes('include_items=true');
      return {
        status: 200,
        body: this.categories.map(({ items, ...category }) => ({ ...category, ...(withItems && { items }) })),
      };
    },
    [`POST ${MERCHANT}/catalogs/{catalog}/categories`]: ({ body }) => {
      const existing = this.categories.find(({ name }) => name === body.name);
      if (existing) return conflictWith(existing.id);
      // The menu gets a copy with an empty `items` list, so the response describes the category
      // without that key.
      const category = { id: randomUUID(), name: String(body.name), status: body.status as Availability };
      this.categories.push({ ...category, items: [] });
      return { status: 201, body: category };
    },
    [`PATCH ${MERCHANT}/catalogs/{catalog}/categories/{id}`]: ({ body }, _merchant, _catalog, id) =>
      change(
        this.categories.find((category) => category.id === id),
        body,
      ),
    [`DELETE ${MERCHANT}/categories/{id}`]: (_request, _merchant, id) => {
      // The category's items go with it. An unknown id changes nothing and is still answered with
      // 204.
      this.categories = this.categories.filter((category) => category.id !== id);
      return DONE;
    },
    [`DELETE ${MERCHANT}/products/{id}`]: (_request, _merchant, id) => {
      // The id in this path is compared with `productId`, not with the item's own id. Options that
      // use the product stay.
      for (const category of this.categories) category.items = category.items.filter((item) => item.productId !== id);
      return DONE;
    },
    [`PUT ${MERCHANT}/items`]: ({ body }) => this.putItem(body as unknown as ItemUpload),
    [`PATCH ${MERCHANT}/items/status`]: ({ body: { itemId, status } }) => change(this.findItem(itemId), { status }),
    [`PATCH ${MERCHANT}/items/price`]: ({ body: { itemId, price } }) => change(this.findItem(itemId), { price }),
    [`PATCH ${MERCHANT}/options/status`]: ({ body: { optionId, status } }) => {
      const options = this.items.flatMap(({ optionGroups }) => optionGroups.flatMap((group) => group.options));
      return change(
        options.find(({ id }) => id === optionId),
        { status },
      );
    },
    // The last part of the path isn't read: the fields in each entry decide what changes.
    [`PATCH ${MERCHANT}/products/{field}`]: ({ body }) => this.startBatch(body as unknown as BatchEntry[]),
    [`GET ${MERCHANT}/batch/{id}`]: (_request, _merchant, id) => {
      const batch = this.batches.get(id);
      return batch ? { status: 200, body: batch } : refuse(404, 'Batch not found');
    },
    [`POST ${MERCHANT}/image/upload`]: ({ body }) => {
      // Text that doesn't match yields an empty list, so `bytes` is undefined and the upload is
      // refused. That covers other image types and a data URL with nothing after the comma.
      const [, bytes] = /^data:image\/(?:png|jpeg);base64,(.+)$/.exec(String(body.image)) ?? [];
      if (!bytes) return refuse(400, 'Invalid image');
      return { status: 200, body: { imagePath: this.keepPicture(Buffer.from(bytes, 'base64')) } };
    },
  };

  get openRoutes(): Record<string, Route> {
    return this.pictures.routes;
  }

  private findItem = (id: unknown): IfoodItem | undefined => this.items.find((item) => item.id === id);

  /** Creates an item, or replaces the one with the same id. Refuses a product that already belongs to another item. */
  private putItem({ item, products, optionGroups, options }: ItemUpload): Answer {
    const category = this.categories.find(({ id }) => id === item.categoryId);
    if (!category) return refuse(400, 'Category not found');
    // The item's own id is left out of the search, otherwise uploading an item again would
    // conflict with itself.
    const twin = this.items.find(({ id, productId }) => productId === item.productId && id !== item.id);
    if (twin) return conflictWith(twin.id);

    const product = (id: string) => products.find((each) => each.id === id);
    const main = product(item.productId);
    if (!main) return refuse(400, 'Product not found');
    const { id, productId, externalCode, status, price, index } = item;
    // Has to be read before the old item is removed below, or the earlier statuses of its options
    // would be lost. A new item has no known options.
    const known = this.findItem(id)?.optionGroups.flatMap((group) => group.options) ?? [];
    // Joins two halves of a group: the limits come from the item's product, the name and the
    // option ids from the upload's `optionGroups`.
    const groups = (main.optionGroups ?? []).map(({ id: groupId, min, max }) => {
      const group = optionGroups.find((each) => each.id === groupId)!;
      const members = group.optionIds.map((optionId) => options.find((each) => each.id === optionId)!);
      return {
        id: groupId,
        name: group.name,
        min,
        max,
        options: members.map((option) => {
          const { name, imagePath } = product(option.productId)!;
          // As at iFood, an existing option keeps its status: only `PATCH /options/status` changes it.
          const { status = option.status } = known.find((each) => each.id === option.id) ?? {};
          return { ...option, name, imagePath, status };
        }),
      };
    });
    const { name, description, imagePath } = main;
    // Removes the old item from all categories, not just the target, so an upload with another
    // `categoryId` moves it. Nothing is changed before this line, so a refused upload leaves the
    // menu as it was. The new item goes to the end of its category, and `index` is only stored.
    for (const each of this.categories) each.items = each.items.filter((other) => other.id !== id);
    category.items.push({
      id,
      productId,
      externalCode,
      name,
      description,
      status,
      price,
      imagePath,
      index,
      optionGroups: groups,
    });
    return { status: 200, body: { itemId: id } };
  }

  private startBatch(entries: BatchEntry[]): Answer {
    // Entries are applied in order, so a later entry for the same code wins. Items that share a
    // code all change but give one result.
    const results = entries.map(({ externalCode, price, status }) => {
      const known = this.items.filter((item) => item.externalCode === externalCode);
      // `Object.assign` skips undefined sources, so an entry with only a price keeps the status. A
      // price of zero is still applied, because the test is on the object around it.
      for (const item of known) Object.assign(item, price && { price }, status && { status });
      return known.length > 0
        ? { resourceId: externalCode, result: 'SUCCESS' }
        : { resourceId: externalCode, result: 'ERROR', errorDescription: 'Product not found' };
    });
    const batchId = randomUUID();
    const failureCount = results.filter(({ result }) => result === 'ERROR').length;
    // The batch counts as COMPLETED even if entries failed. With two entries, one of them for an
    // unknown code, `failureCount` is 1 and the other change stays in effect.
    this.batches.set(batchId, { batchId, batchStatus: 'COMPLETED', failureCount, results });
    return { status: 202, body: { batchId } };
  }
}

/**
 * Writes onto the object it is given, so callers must pass one from the menu itself, not a copy.
 * Passing the result of a failed search gives a 404.
 */
function change(found: object | undefined, fields: object): Answer {
  if (!found) return refuse(404, 'Not found');
  Object.assign(found, fields);
  return { status: 200, body: {} };
}
