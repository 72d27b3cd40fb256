import { setTimeout as wait } from 'node:timers/promises';

import { db } from '@main/db';
import { isAmong } from '@main/db/conditions';
import { steadyNow } from '@main/utils/clock';
import { messageOf, Refusal, statusText, textFor } from '@main/utils/errors';
import { products } from '@shared/db/schema';
import type { Outcome } from '@shared/types/outcome';
import type { Product } from '@shared/types/records';
import { isRecord, parseJson, recordsOf } from '@shared/utils/json';
import { and } from 'drizzle-orm';

import { loggerService } from '../../logger.service';
import { IFOOD } from '../../marketplaces/catalogue/marketplaces';
import { isOffered, priceAt } from '../../marketplaces/catalogue/offer';
import { ownCode } from '../../menu/external-code';
import { isOnTheMenu } from '../../menu/on-the-menu';
import { enqueueAtIfood } from '../../sync/sync-queue';
import { path } from '../api';
import { ask, requireStore } from './client';
import { availability } from './item-payload';
import { takeOffSale } from './publishing';

/** Somebody stands before the screen, also where each answer hangs. */
const SOON = { checks: 10, everyMs: 3000, longestMs: 40_000 };
const LATE = { checks: 60, everyMs: 60_000, longestMs: 60 * 60_000 };

const FIELDS = {
  price: {
    name: 'batchUpdatePrices',
    type: 'BATCH_UPDATE_PRICES',
    what: 'preços',
    read: (dish: Product) => ({ price: { value: priceAt(IFOOD, dish) } }),
  },
  status: {
    name: 'batchUpdateStatus',
    type: 'BATCH_UPDATE_STATUS',
    what: 'status',
    read: (dish: Product) => ({ status: availability(isOffered(dish)) }),
  },
};

/** `taken` are the dishes that iFood shows as they are here by now, whether or not it took them all. */
export type BatchAnswer = Outcome & { taken: Product[] };

/** What dishes cost at iFood, in one go. What iFood was never told of is passed over. */
export const batchUpdatePrices = (dishes: Product[]): Promise<BatchAnswer> => update('price', dishes);

/** Whether they are on sale there. */
export const batchUpdateStatus = (dishes: Product[]): Promise<BatchAnswer> => update('status', dishes);

async function update(field: keyof typeof FIELDS, dishes: Product[]): Promise<BatchAnswer> {
  const { name, type, what, read } = FIELDS[field];
  // iFood knows them by their codes here. One that came from there without any gets its own with the queue.
  const listed = dishes.filter((dish) => IFOOD.tieOf(dish) && codeOf(dish));
  if (listed.length === 0) {
    loggerService.warn('IFood', `Nenhum produto publicado correspondente encontrado para atualizar ${what} em lote.`);
    return { success: true, taken: [] };
  }
  try {
    await requireStore('Integração iFood não configurada.');
    const body = listed.map((dish) => ({ externalCode: codeOf(dish), ...read(dish), resources: ['ITEM'] }));
    const answer = await ask(`/products/${field}`, { method: 'PATCH', body, type, isPatient: false });
    if (!answer.ok) {
      throw new Refusal(`Erro ao atualizar ${what} em lote: ${statusText(answer.status)} - ${answer.text}`);
    }
    const reply = parseJson(answer.text);
    if (!isRecord(reply)) return { success: true, taken: [] };
    if (typeof reply.batchId !== 'string') return { success: true, taken: listed };
    const result = await pollBatchResult(reply.batchId);
    if (!result) void pollBatchResult(reply.batchId, LATE).then(() => restoreChanged(listed));
    return judge(listed, result);
  } catch (error) {
    loggerService.error('IFood', `Erro em ${name}`, error);
    return { success: false, error: textFor(error), taken: [] };
  } finally {
    await restoreChanged(listed);
  }
}

/** What changed again since it was sent may have been there already, and the batch have undone it. */
async function restoreChanged(sent: Product[]): Promise<void> {
  const isSent = isAmong(
    products.id,
    sent.map(({ id }) => id),
  );
  const dishes = db.select().from(products).where(and(isSent, isOnTheMenu)).all();
  const dishById = new Map(dishes.map((dish) => [dish.id, dish]));
  for (const dish of sent) {
    const now = dishById.get(dish.id);
    if (now && asSoldThere(now) !== asSoldThere(dish)) enqueueAtIfood(dish.id);
    if (now) continue;
    await takeOffSale(dish.externalCode).catch((error: unknown) =>
      loggerService.warn('IFood', `${dish.name}: o produto excluído pode estar à venda no iFood`, error),
    );
  }
}

const asSoldThere = (dish: Product): string => `${isOffered(dish)} ${priceAt(IFOOD, dish)}`;

const codeOf = (dish: Product) => ownCode(dish.externalCode);

function judge(dishes: Product[], result: BatchResult | undefined): BatchAnswer {
  if (!result)
    return { success: false, error: 'O iFood ainda não confirmou a mudança. Ela será enviada de novo.', taken: [] };
  const { failures, refusedIds } = result;
  if (failures === 0) return { success: true, taken: dishes };
  const taken = dishes.filter((dish) => !refusedIds.has(codeOf(dish)) && !refusedIds.has(IFOOD.tieOf(dish)));
  // Of a refusal that names none of them, nobody knows whom it hit.
  const isClear = dishes.length - taken.length === failures;
  return {
    success: false,
    error: `O iFood recusou a mudança de ${failures} produto(s). Ela será enviada de novo.`,
    taken: isClear ? taken : [],
  };
}

interface BatchResult {
  failures: number;
  refusedIds: Set<unknown>;
}

/** What came of a batch; undefined where iFood isn't done with it by then. */
async function pollBatchResult(
  batchId: string,
  { checks, everyMs, longestMs } = SOON,
): Promise<BatchResult | undefined> {
  loggerService.info('IFood', `Iniciando polling do lote: ${batchId}`);
  const givenUpAt = steadyNow() + longestMs;
  for (let check = 0; check < checks && steadyNow() < givenUpAt; check++) {
    await wait(everyMs);
    try {
      const question = { method: 'GET', type: 'POLL_BATCH_RESULT', isPatient: false, silent: true } as const;
      const answer = await ask(path`/batch/${batchId}`, question);
      if (!answer.ok) continue;
      const reply = parseJson(answer.text);
      const { batchStatus, status = 'PENDING', failureCount, results } = isRecord(reply) ? reply : {};
      if (batchStatus === 'COMPLETED' || status === 'COMPLETED') return readResult(batchId, failureCount, results);
      loggerService.debug('IFood', `Lote ${batchId} status atual: ${String(batchStatus ?? status)}`);
    } catch (error) {
      loggerService.warn('IFood', `Erro ao verificar lote ${batchId}: ${messageOf(error)}`);
    }
  }
  loggerService.warn('IFood', `Timeout ao aguardar conclusão do lote ${batchId}`);
  return undefined;
}

function readResult(batchId: string, failureCount: unknown, results: unknown): BatchResult {
  const refused = recordsOf(results).filter(({ result }) => result === 'ERROR');
  const failures = Number(failureCount ?? refused.length);
  loggerService.info('IFood', `Lote ${batchId} COMPLETED com ${failures} falhas.`);
  for (const { resourceId, errorDescription } of refused) {
    const reason = String(errorDescription || 'Erro desconhecido');
    loggerService.warn('IFood', `Falha no item do lote ${batchId}: ${String(resourceId)} - ${reason}`);
  }
  return { failures, refusedIds: new Set(refused.map(({ resourceId }) => resourceId)) };
}
