import { Refusal } from '@main/utils/errors';
import { Turns } from '@main/utils/turns';
import { z } from 'zod';

import { wholeList } from '../../marketplaces/fields';
import { askNinefood, refusedBy, tellNinefood } from '../api';
import type { buildGroup, buildMenu, buildOption } from './payload';

/** The code of a refusal: 99Food has nothing under this number. */
export const NOT_THERE = 'ninefood_not_there';

const turns = new Turns();

/** Whatever changes the menu there reads it here when its turn comes: nothing older can arrive after it. */
export const inTurn = <Result>(task: () => Promise<Result>): Promise<Result> => turns.take(task);

/** Choices as they were sent last: a dish has many, and a new price of its own changes none of them. */
const sentChoices = new Map<string, string>();

export async function sendMenu(menu: ReturnType<typeof buildMenu>): Promise<void> {
  sentChoices.clear();
  await tellNinefood('/v3/item/item/upload', { body: menu, longestAnswerMs: 2 * 60_000 });
}

/** `what` is the end of the path, such as `item/updateItem`. */
export async function sendChange(what: string, body: object): Promise<void> {
  const answer = await askNinefood(`/v3/item/${what}`, { body });
  if (answer.errno === 0) return;
  const isNotThere = answer.errno === 10_001 && answer.errmsg.includes('not exists');
  throw refusedBy(answer, isNotThere ? NOT_THERE : undefined);
}

export const sendOption = (option: ReturnType<typeof buildOption>): Promise<void> =>
  sendChoice(option.app_item_id, 'item/updateItem', option);

export const sendGroup = (group: ReturnType<typeof buildGroup>): Promise<void> =>
  sendChoice(group.app_modifier_group_id, 'item/updateModifierGroup', group);

async function sendChoice(id: string, what: string, body: object): Promise<void> {
  const choice = JSON.stringify(body);
  if (sentChoices.get(id) === choice) return;
  sentChoices.delete(id); // taken there, perhaps, though its answer gets lost
  await sendChange(what, body);
  sentChoices.set(id, choice);
}

const optional = z.string().nullish().catch(null);
const count = z.coerce.number().int().nonnegative().nullish().catch(null);
const cents = z.coerce.number().nonnegative().nullish().catch(null);
const id = z.union([z.string(), z.number()]).transform(String);

const menu = z.object({
  categories: wholeList(z.object({ app_category_id: id, category_name: z.string(), app_item_ids: wholeList(id) })),
  items: wholeList(
    z.object({
      app_item_id: id,
      item_name: z.string(),
      price: cents,
      short_desc: optional,
      head_img: optional,
      status: z.unknown(),
      is_sold_separately: z.unknown(),
      app_modifier_group_ids: wholeList(id),
    }),
  ),
  modifier_groups: wholeList(
    z.object({
      app_modifier_group_id: id,
      modifier_group_name: z.string(),
      quantity_min_permitted: count,
      quantity_max_permitted: count,
      app_mg_items: wholeList(z.object({ app_item_id: id, price: cents })),
    }),
  ),
});
export type NineFoodMenu = z.output<typeof menu>;

/** The store's menu at 99Food. Fails unless all of it can be read. */
export async function fetchMenu(): Promise<NineFoodMenu> {
  // A new store has nothing to list.
  const read = menu.safeParse((await tellNinefood('/v3/item/item/list')) ?? {});
  if (!read.success) throw new Refusal('Não foi possível ler o cardápio que o 99Food enviou.');
  return read.data;
}
