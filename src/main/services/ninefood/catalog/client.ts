import { setTimeout as wait } from 'node:timers/promises';

import { isRefusal, Refusal } from '@main/utils/errors';
import { isRecord, recordsOf } from '@shared/utils/json';
import { z } from 'zod';

import { text, strictListOf } from '../../marketplaces/fields';
import { askNinefood, isOutage, refusedBy, askOrRefuse } from '../api';

/** The code of the error if 99Food doesn't have the item, option group or category that should change. */
export const NOT_THERE = 'ninefood_not_there';

const uploadReply = z.object({ taskID: text }).nullish().catch(null);

/** Uploads a whole menu, which 99Food then processes for some minutes. Resolves to the id of that task. */
export async function sendMenu(menu: object): Promise<string | undefined> {
  const reply = await askOrRefuse('/v3/item/item/upload', { body: menu, longestAnswerMs: 2 * 60_000 });
  return uploadReply.parse(reply)?.taskID ?? undefined;
}

/** Sends a change of one entry of the menu. `what` is the end of the request's path, such as `item/updateItem`. */
export async function sendChange(what: string, body: object): Promise<unknown> {
  const answer = await askNinefood(`/v3/item/${what}`, { body });
  if (answer.errno === 0) return answer.data;
  const isNotThere = answer.errno === 10_001 && answer.errmsg.includes('not exists');
  throw refusedBy(answer, isNotThere ? NOT_THERE : undefined);
}

const id = z.union([z.string(), z.number()]).transform(String);
const switched = z.object({ failed: strictListOf(id) });

/** Makes a dish or an option available (1) or unavailable (2) to 99Food's customers. */
export async function sendStatus(itemId: string, status: 1 | 2): Promise<void> {
  const ids = { app_item_id: itemId, app_item_ids: [itemId] };
  const reply = switched.safeParse(await sendChange('item/updateItemStatus', { ...ids, status }));
  // 99Food reports success (`errno` 0) even if it hasn't switched the item.
  if (reply.data?.failed.includes(itemId))
    throw new Refusal('O 99Food não ativou nem desativou um produto. Confira-o no painel do 99Food.');
}

export async function sendCategoryStatus(categoryId: string, status: 1 | 2): Promise<void> {
  await sendChange('category/updateCategoryStatus', { app_category_id: categoryId, status });
}

const optional = z.string().nullish().catch(null);
const count = z.coerce.number().int().nonnegative().nullish().catch(null);
const cents = z.coerce.number().nonnegative().nullish().catch(null);

const category = z.looseObject({
  app_category_id: id,
  category_name: z.string(),
  app_item_ids: strictListOf(id),
  status: z.unknown().optional(),
});
const item = z.looseObject({
  app_item_id: id,
  item_name: z.string(),
  price: cents,
  short_desc: optional,
  head_img: optional,
  status: z.unknown(),
  is_sold_separately: z.unknown(),
  app_modifier_group_ids: strictListOf(id),
});
const group = z.looseObject({
  app_modifier_group_id: id,
  modifier_group_name: z.string(),
  quantity_min_permitted: count,
  quantity_max_permitted: count,
  app_mg_items: strictListOf(z.looseObject({ app_item_id: id, price: cents })),
});
const menu = z.object({
  categories: strictListOf(category),
  items: strictListOf(item),
  modifier_groups: strictListOf(group),
});
export type NineFoodMenu = z.output<typeof menu>;

const ASK_AGAIN_MS = 1000;

/** Fetches the store's menu at 99Food. Fails if a part can't be read, because a missing dish would count as deleted. */
export async function fetchMenu(): Promise<NineFoodMenu> {
  const listed = await fetchReadableMenu();
  if (listed.partialReadError) throw listed.partialReadError;
  return listed;
}

/**
 * Fetches the store's menu at 99Food. If a part of it can't be read, that part is missing, and `partialReadError` is
 * set.
 */
export async function fetchReadableMenu(): Promise<NineFoodMenu & { partialReadError?: Error }> {
  const listed = await readMenu();
  if (listed.items.length > 0 || listed.partialReadError) return listed;
  // An empty answer may be a mistake of 99Food, so we ask once more.
  await wait(ASK_AGAIN_MS);
  return readMenu();
}

async function readMenu(): ReturnType<typeof fetchReadableMenu> {
  let reply: unknown;
  let partialReadError: Error = new Refusal(
    'Não foi possível ler o cardápio do 99Food. Tente de novo em alguns minutos.',
  );
  try {
    reply = (await askOrRefuse('/v3/item/item/list')) ?? {};
  } catch (error) {
    if (isOutage(error) || !isRefusal(error)) throw error;
    partialReadError = error;
  }
  const whole = menu.safeParse(reply);
  if (whole.success) return whole.data;
  const { categories, items, modifier_groups: groups } = isRecord(reply) ? reply : {};
  return {
    categories: readable(category, categories),
    items: readable(item, items),
    modifier_groups: readable(group, groups),
    partialReadError,
  };
}

const readable = <Entry>(schema: z.ZodType<Entry>, list: unknown): Entry[] =>
  recordsOf(list).flatMap((entry) => schema.safeParse(entry).data ?? []);
