/*
 * Keeps a store's menu in memory and answers the requests that read, replace or change it. The
 * routes work on one shared `menu`, so a test sees a hub's change at once, and the hub sees what
 * the test changed. An upload replaces the whole menu, either immediately or, with `takesTime`,
 * once `processUpload()` takes it from a queue. Pictures are kept apart from the menu, which holds
 * only their addresses.
 */
import { paint, PictureShelf } from './picture';
import type { Answer, Route } from './stand-in';

export interface NinefoodItem {
  app_item_id: string;
  item_name: string;
  short_desc?: string;
  head_img?: string;
  /** In cents. */
  price: number;
  /** 1 is on sale, 2 is off sale. */
  status: number;
  /** False for an option, which customers can only order with a dish. */
  is_sold_separately: boolean;
  app_modifier_group_ids?: string[];
}

export interface NinefoodGroup {
  app_modifier_group_id: string;
  modifier_group_name: string;
  is_required: number;
  quantity_min_permitted: number;
  quantity_max_permitted: number;
  buy_mode: number;
  /**
   * This price is separate from the one in `items`, so an update of the item leaves it as it was.
   */
  app_mg_items: { app_item_id: string; price: number }[];
}

/**
 * The lists refer to each other by id: menus name categories, categories name items, items name
 * modifier groups, and groups name items again as their options. Nothing here checks that an id
 * exists.
 */
export interface NinefoodMenu {
  menus: { app_menu_id: string; menu_name: string; app_category_ids: string[] }[];
  categories: { app_category_id: string; category_name: string; app_item_ids: string[]; status?: number }[];
  items: NinefoodItem[];
  modifier_groups: NinefoodGroup[];
}

const accept = (data?: unknown): Answer => ({ status: 200, body: { errno: 0, errmsg: 'ok', data } });
/**
 * The HTTP status is 200 here too, so a caller can only recognise a refusal by an `errno` other
 * than 0.
 */
const refuse = (errno: number, errmsg: string): Answer => ({ status: 200, body: { errno, errmsg } });

/** 99Food refuses a menu with more categories than this. */
const MOST_CATEGORIES = 20;

/** Stands in for a store's menu at 99Food. `menu` is what customers see. Tests can read and change it. */
export class NinefoodCatalog {
  /**
   * Uploads and `fillWithSample()` put a new object here, so read this field again after them
   * instead of keeping a reference to the old menu.
   */
  menu: NinefoodMenu = { menus: [], categories: [], items: [], modifier_groups: [] };
  /** If true, an uploaded menu is only shown after `processUpload()`. Otherwise it is shown at once. */
  takesTime = false;
  /**
   * Uploads that wait for `processUpload()`, oldest first.
   */
  private readonly uploads: { taskID: number; menu: NinefoodMenu }[] = [];
  private lastTask = 3_458_764_561_058_757;
  /**
   * The address of each uploaded picture, by the `ext` that the hub chose for it.
   */
  private readonly images = new Map<string, string>();
  private readonly pictures: PictureShelf;

  /**
   * The address comes from a function because the catalog is created before the server has started
   * and knows its address.
   */
  constructor(url: () => string) {
    this.pictures = new PictureShelf(url);
  }

  /** Fills in a menu that looks as if staff had created it on 99Food's own page. */
  fillWithSample(): void {
    // `fields` is spread last so that it can override the defaults, as `status: 2` does for the
    // X-Salada.
    const item = (id: string, name: string, price: number, fields: Partial<NinefoodItem> = {}): NinefoodItem => ({
      app_item_id: id,
      item_name: name,
      price,
      status: 1,
      is_sold_separately: true,
      ...fields,
    });
    const option = (id: string, name: string, price: number) => item(id, name, price, { is_sold_separately: false });
    // The flags follow from the limits. [1, 1] gives `is_required` 1 and `buy_mode` 0, while [0,
    // 3] gives `is_required` 2 and `buy_mode` 1.
    const group = (id: string, name: string, [min, max]: number[], options: NinefoodItem[]): NinefoodGroup => ({
      app_modifier_group_id: id,
      modifier_group_name: name,
      is_required: min ? 1 : 2,
      quantity_min_permitted: min!,
      quantity_max_permitted: max!,
      buy_mode: max! > 1 ? 1 : 0,
      app_mg_items: options.map(({ app_item_id, price }) => ({ app_item_id, price })),
    });
    // Options are items as well: they go both into `items` and, as id and price, into their group.
    const breads = [option('p1', 'Brioche', 0), option('p2', 'Australiano', 300)];
    const extras = [option('a1', 'Bacon', 350), option('a2', 'Ovo', 200)];
    this.menu = {
      menus: [{ app_menu_id: '1', menu_name: 'Cardápio', app_category_ids: ['lanches', 'bebidas'] }],
      categories: [
        { app_category_id: 'lanches', category_name: 'Lanches', app_item_ids: ['x-burguer', 'x-salada'] },
        { app_category_id: 'bebidas', category_name: 'Bebidas', app_item_ids: ['suco'] },
      ],
      items: [
        item('x-burguer', 'X-Burguer', 2500, {
          short_desc: 'Pão, carne e queijo',
          head_img: this.pictures.keep(paint('X-Burguer')),
          app_modifier_group_ids: ['pao', 'extras'],
        }),
        item('x-salada', 'X-Salada', 2700, { status: 2 }),
        item('suco', 'Suco de Laranja', 700),
        ...breads,
        ...extras,
      ],
      modifier_groups: [group('pao', 'Pão', [1, 1], breads), group('extras', 'Adicionais', [0, 3], extras)],
    };
  }

  readonly routes: Record<string, Route> = {
    'GET /v3/item/item/list': () => {
      // The listing leaves out these two fields, though the stored groups keep them. A hub
      // therefore can't read them back after an upload.
      const groups = this.menu.modifier_groups.map(({ is_required: _required, buy_mode: _mode, ...group }) => group);
      return accept({ ...this.menu, modifier_groups: groups });
    },
    'POST /v3/item/item/upload': ({ body: { auth_token: _token, ...menu } }) => {
      const uploaded = menu as unknown as NinefoodMenu;
      if (this.takesTime) {
        // The number is raised before it is used, so the answer below names the same task that
        // `processUpload()` later reports.
        this.uploads.push({ taskID: ++this.lastTask, menu: uploaded });
        return accept({ taskID: this.lastTask });
      }
      this.menu = uploaded;
      return accept();
    },
    'POST /v3/item/item/updateItem': ({ body }) => this.change('items', 'app_item_id', body, 'item'),
    'POST /v3/item/item/updateItemStatus': ({ body: { app_item_ids: ids, status } }) => {
      // Unknown ids don't make the request fail. With the sample menu, `['suco', 'pizza']` changes
      // the juice and answers with `success: ['suco']` and `failed: ['pizza']`.
      const known = this.menu.items.filter((item) => (ids as string[]).includes(item.app_item_id));
      for (const item of known) item.status = status as number;
      const success = known.map((item) => item.app_item_id);
      return accept({ success, failed: (ids as string[]).filter((id) => !success.includes(id)) });
    },
    'POST /v3/item/item/updateModifierGroup': ({ body }) =>
      this.change('modifier_groups', 'app_modifier_group_id', body, 'modifier group'),
    'POST /v3/item/category/updateCategory': ({ body }) =>
      this.change('categories', 'app_category_id', body, 'category'),
    'POST /v3/item/category/updateCategoryStatus': ({ body }) =>
      this.change('categories', 'app_category_id', body, 'category'),
    'GET /v3/image/image/getImageUploadInfoPageList': ({ path }) => {
      const ext = new URLSearchParams(path.split('?')[1]).get('ext') ?? '';
      const giftUrl = this.images.get(ext);
      return accept({ list: giftUrl ? [{ ext, giftUrl }] : [] });
    },
    'POST /v3/image/image/uploadImage': ({ text }) => {
      const ext = formField(text, 'ext') ?? '';
      const known = this.images.get(ext);
      // A second upload under the same `ext` keeps the first picture. Its address is only in the
      // message's text, so a hub has to take it from there or ask for the list.
      if (known) return refuse(10001, `image exists, gift_url is: ${known} .`);
      // The picture is painted from `ext`, and the bytes that were sent are not used.
      const giftUrl = this.pictures.keep(paint(ext));
      this.images.set(ext, giftUrl);
      return accept({ giftUrl });
    },
  };

  /**
   * Does what 99Food does some time after an upload: shows the uploaded menu to customers, or refuses it. Returns the
   * data of the event with the result.
   */
  processUpload(): { taskID: number; status: 1 | 2; message: string } {
    // Needs a waiting upload, and throws if there is none. The upload leaves the queue even if it
    // is then refused.
    const { taskID, menu } = this.uploads.shift()!;
    // 20 categories still pass and 21 are refused, in which case customers keep seeing the
    // previous menu.
    if (menu.categories.length > MOST_CATEGORIES) return { taskID, status: 2, message: 'failed' };
    this.menu = menu;
    return { taskID, status: 1, message: 'success' };
  }

  /**
   * Kept apart from `routes` because these are answered without a token.
   */
  get openRoutes(): Record<string, Route> {
    return this.pictures.routes;
  }

  /**
   * Merges the sent fields into the first entry with the same id. Fields that weren't sent stay:
   * `{ app_item_id: 'suco', price: 800 }` changes the price but not the name. A list that is sent
   * replaces the old one entirely.
   */
  private change(list: keyof NinefoodMenu, key: string, sent: Record<string, unknown>, what: string): Answer {
    // The token is taken out first, or it would be stored in the menu and listed with it.
    const { auth_token: _token, ...fields } = sent;
    const known = (this.menu[list] as object[]).find((each) => (each as typeof sent)[key] === fields[key]);
    if (!known) return refuse(10001, `${what} not exists`);
    Object.assign(known, fields);
    return accept();
  }
}

/** Reads a field of a multipart form. */
export const formField = (form: string, name: string): string | undefined =>
  new RegExp(`name="${name}"\\r\\n\\r\\n([^\\r]*)`).exec(form)?.[1];
