import { randomUUID } from 'node:crypto';

import { isRefusal, Refusal, statusText } from '@main/utils/errors';
import { isRecord, parseJson } from '@shared/utils/json';
import { z } from 'zod';

import { loggerService } from '../../logger.service';
import type { Picture } from '../../marketplaces/catalogue/pictures';
import { strictListOf } from '../../marketplaces/fields';
import { ensureValidToken, getIntegration, ifood } from '../access';
import { askIfood, type IFoodAnswer, path, type IFoodRequest } from '../api';

/** The error code of failures that a retry may solve, such as no response from iFood. */
export const UNREACHABLE = 'ifood_unreachable';
export const NOT_PAIRED = 'ifood_not_paired';

export type Availability = 'AVAILABLE' | 'UNAVAILABLE';
export const availability = (isAvailable: boolean): Availability => (isAvailable ? 'AVAILABLE' : 'UNAVAILABLE');

const optional = z.string().nullish().catch(null);
const amount = z.number().nonnegative().nullish().catch(null);
const wholeNumber = z.number().int().nonnegative().nullish().catch(null);

/**
 * An id from iFood. A missing one gets a random id, because options are later sent back to iFood, which requires ids.
 */
const ownId = z
  .string()
  .min(1)
  .catch(() => randomUUID());

const option = z.object({
  id: ownId,
  productId: ownId,
  name: z.string(),
  status: optional,
  imagePath: optional,
  price: z.object({ value: amount }).nullish().catch(null),
});
const item = z.object({
  id: z.string().min(1),
  name: z.string(),
  description: optional,
  status: optional,
  externalCode: optional,
  productId: optional,
  imagePath: optional,
  index: wholeNumber,
  price: z.object({ value: amount, originalValue: amount }).nullish().catch(null),
  optionGroups: strictListOf(
    z.object({ id: ownId, name: z.string(), min: wholeNumber, max: wholeNumber, options: strictListOf(option) }),
  ),
});
const category = z.object({ id: z.string().min(1), name: z.string(), status: optional, items: strictListOf(item) });

export type IFoodCategory = z.output<typeof category>;
export type IFoodItem = z.output<typeof item>;

/** The store's menu at iFood, category by category. Rejects if any part of the menu can't be read. */
export async function fetchCatalogWithItems(retry = true): Promise<IFoodCategory[]> {
  const catalog = await mainCatalog({ retry, refusal: NO_CATALOG });
  const answer = await ask(`${catalog}/categories?includeItems=true&include_items=true`, { method: 'GET', retry });
  if (!answer.ok) throw new Refusal(`iFood categories error ${answer.status}: ${answer.text}`);
  return readCategories(answer);
}

/** The categories without their items. Staff wait for the answer, so a failed request isn't repeated. */
export async function fetchCategories(): Promise<IFoodCategory[]> {
  const retry = false;
  const answer = await ask(`${await mainCatalog({ retry })}/categories`, { method: 'GET', retry });
  if (!answer.ok) throw new Refusal(`Erro ao listar categorias do iFood: ${statusText(answer.status)}`);
  return readCategories(answer);
}

function readCategories(answer: IFoodAnswer): IFoodCategory[] {
  const categories = z.array(category).safeParse(parseJson(answer.text));
  if (!categories.success)
    throw new Refusal('Não foi possível ler o cardápio que o iFood enviou. Tente de novo mais tarde.');
  return categories.data;
}

/**
 * Creates a category at iFood and returns its id. If iFood already has a category of this name, returns the id of that
 * one.
 */
export async function createIfoodCategory(name: string, status: Availability): Promise<string> {
  const answer = await ask(`${await mainCatalog()}/categories`, { body: { name, status, template: 'DEFAULT' } });
  const created = answer.ok ? parseJson(answer.text) : undefined;
  const id = isRecord(created) ? created.id : conflictingId(answer);
  if (typeof id !== 'string') throw refusedBy(answer, 'Falha ao criar categoria no iFood');
  return id;
}

export async function patchCategory(
  id: string,
  change: { name?: string; status?: Availability },
  retry = true,
): Promise<IFoodAnswer> {
  const tail = `${await mainCatalog({ retry })}/categories${path`/${id}`}`;
  return ask(tail, { method: 'PATCH', body: change, retry, type: 'UPDATE_CATEGORY_STATUS' });
}

export const deleteCategory = (id: string): Promise<IFoodAnswer> =>
  ask(path`/categories/${id}`, { method: 'DELETE', retry: false });

/** Deletes a product at iFood, together with the item that sells it on iFood's menu. */
export const deleteProduct = (id: string): Promise<IFoodAnswer> =>
  ask(path`/products/${id}`, { method: 'DELETE', retry: false });

/** Creates or replaces an item together with its product, option groups and options. */
export const putItem = (payload: object): Promise<IFoodAnswer> => ask('/items', { method: 'PUT', body: payload });

export async function uploadImageToIfood({ type, bytes }: Picture): Promise<string | undefined> {
  const answer = await ask('/image/upload', { body: { image: `data:${type};base64,${bytes.toString('base64')}` } });
  if (!answer.ok) throw refusedBy(answer, 'Erro ao fazer upload da imagem no iFood');
  const reply = parseJson(answer.text);
  return isRecord(reply) && typeof reply.imagePath === 'string' ? reply.imagePath : undefined;
}

/**
 * Throws if there is no valid iFood token or no paired store. `noToken` and `noMerchant` are the error messages for
 * these cases.
 */
export async function requireStore(noToken: string, noMerchant = noToken): Promise<void> {
  const token = await ensureValidToken();
  if (!token) throw new Refusal(noToken, { code: ifood.isActive() ? UNREACHABLE : NOT_PAIRED });
  if (!getIntegration()?.merchantId?.trim()) throw new Refusal(noMerchant, { code: NOT_PAIRED });
}

/** Sends a request about the store's menu. `tail` is the end of its path, such as `/items/status`. */
export async function ask(tail: string, request: IFoodRequest): Promise<IFoodAnswer> {
  const integration = getIntegration();
  const merchantId = integration?.merchantId?.trim();
  if (!merchantId || !integration?.accessToken) {
    throw new Refusal('Integração iFood não configurada.', { code: NOT_PAIRED });
  }
  const store = path`/catalog/v2.0/merchants/${merchantId}`;
  try {
    return await askIfood(store + tail, { retry: true, ...request });
  } catch (error) {
    // `askIfood` throws a refusal if there is no valid token. Any other error means that iFood didn't answer.
    const message = isRefusal(error) ? error.message : 'O iFood não respondeu. Tente de novo em instantes.';
    throw new Refusal(message, { code: UNREACHABLE, cause: error });
  }
}

const NO_CATALOG = 'Catálogo iFood não encontrado.';

async function mainCatalog({ retry = true, refusal = 'Falha ao obter catalogo principal' } = {}): Promise<string> {
  const answer = await ask('/catalogs', { method: 'GET', retry });
  if (!answer.ok) {
    loggerService.warn('IFood', `Falha ao buscar catálogos (status ${answer.status})`);
    throw new Refusal(refusal);
  }
  const catalogs = z
    .array(z.object({ catalogId: optional, id: optional, context: z.unknown().optional() }))
    .safeParse(parseJson(answer.text)).data;
  // Use the main catalogue. A store may have others too, such as one for its own site or its tables.
  const main = catalogs?.find(({ context }) => [context].flat().includes('DEFAULT')) ?? catalogs?.[0];
  const id = main?.catalogId || main?.id;
  if (!id) throw new Refusal(NO_CATALOG);
  return path`/catalogs/${id}`;
}

export const refusedBy = ({ status, text }: IFoodAnswer, what: string, code?: string): Refusal =>
  new Refusal(`${what}: ${status} - ${text}`, { code });

/** If iFood refused to create a record because it has the record already, returns the id of that record. */
export function conflictingId({ status, text }: IFoodAnswer): string | undefined {
  const reply = status === 409 ? parseJson(text) : undefined;
  const { error } = isRecord(reply) ? reply : {};
  const ids = isRecord(error) ? error.conflictingResources : undefined;
  return Array.isArray(ids) && typeof ids[0] === 'string' ? ids[0] : undefined;
}
