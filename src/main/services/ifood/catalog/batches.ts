/*
 * Sends the prices or the sale status of many dishes to iFood in one request and tells the caller
 * how it went. Both kinds of batch take the same path: iFood's menu is read to learn which item
 * codes are unambiguous, the batch is sent, and its result is polled. Staff can edit dishes
 * meanwhile, so the sent dishes are then compared with the stored menu, and those that differ are
 * queued again.
 */
import { setTimeout as wait } from 'node:timers/promises';

import { steadyNow } from '@main/utils/clock';
import { messageOf, Refusal, statusText, textFor } from '@main/utils/errors';
import type { Outcome } from '@shared/types/outcome';
import type { Product } from '@shared/types/records';
import { CHANGED } from '@shared/types/values';
import { groupBy } from '@shared/utils/group-by';
import { isRecord, parseJson, recordsOf } from '@shared/utils/json';

import { loggerService } from '../../logger.service';
import { IFOOD } from '../../marketplaces/catalogue/marketplaces';
import { isOffered, priceAt, readOffer } from '../../marketplaces/catalogue/offer';
import { ownCode } from '../../menu/external-code';
import { sendLast } from '../../sync/queued-changes';
import { enqueueAt, repeatRemovalAtIfood } from '../../sync/sync-queue';
import { path } from '../api';
import { ask, availability, fetchCatalogWithItems, type IFoodItem, requireStore } from './client';
import { readTiedDishes } from './ties';

/** While staff wait at the screen, iFood is asked for a batch's result up to 10 times, for at most 40 seconds. */
const SOON = { checks: 10, everyMs: 3000, longestMs: 40_000 };
/** If the result is still missing, iFood is asked for it in the background: once a minute, for at most an hour. */
const LATE = { checks: 60, everyMs: 60_000, longestMs: 60 * 60_000 };

const UNCONFIRMED = 'O iFood ainda não confirmou a mudança. Ela será enviada de novo.';

/**
 * Each key is also the end of the request's path and the property's name in its body, so renaming
 * one changes what iFood receives. `read` builds the value to send, and resendChanged() uses it
 * again to detect changes.
 */
const FIELDS = {
  price: {
    name: 'batchUpdatePrices',
    type: 'BATCH_UPDATE_PRICES',
    what: 'preços',
    read: (dish: Product) => ({ value: priceAt(IFOOD, dish) }),
  },
  status: {
    name: 'batchUpdateStatus',
    type: 'BATCH_UPDATE_STATUS',
    what: 'status',
    read: (dish: Product) => availability(isOffered(dish)),
  },
};
type Field = keyof typeof FIELDS;

export const batchUpdatePrices = (dishes: Product[]): Promise<Outcome> => update('price', dishes);

export const batchUpdateStatus = (dishes: Product[]): Promise<Outcome> => update('status', dishes);

async function update(field: Field, dishes: Product[]): Promise<Outcome> {
  const { name, type, what, read } = FIELDS[field];
  let codes = new Map<string, string>();
  let sent: Product[] = [];
  try {
    // If none of the dishes is tied to an iFood item, the menu isn't read and the update succeeds
    // without a request, even while iFood is disconnected.
    if (dishes.some(IFOOD.sourceIdOf)) codes = await readUniqueCodesByItemId();
    sent = dishes.filter((dish) => codes.has(IFOOD.sourceIdOf(dish)));
    if (sent.length === 0) {
      loggerService.warn('IFood', `Nenhum produto publicado correspondente encontrado para atualizar ${what} em lote.`);
      return { success: true };
    }
    const body = sent.map((dish) => ({
      externalCode: codes.get(IFOOD.sourceIdOf(dish)),
      [field]: read(dish),
      resources: ['ITEM'],
    }));
    const answer = await ask(`/products/${field}`, { method: 'PATCH', body, type, retry: false });
    if (!answer.ok) {
      throw new Refusal(`Erro ao atualizar ${what} em lote: ${statusText(answer.status)} - ${answer.text}`);
    }
    // A price batch doesn't carry the sale status. A dish that is off sale therefore keeps its
    // place in the queue, while the others move to the end because iFood has just received their
    // values.
    const mustGoOffSale = (dish: Product) => field === 'price' && !isOffered(dish);
    const dishesThatCanWait = sent.filter((dish) => !mustGoOffSale(dish));
    sendLast(
      'ifood',
      dishesThatCanWait.map(({ id }) => id),
    );
    const reply = parseJson(answer.text);
    if (!isRecord(reply) || typeof reply.batchId !== 'string') return { success: true };
    const failures = await pollBatchResult(reply.batchId);
    // Undefined means that no result came in time, unlike 0, which means no refusals. Staff get
    // their answer now, and the dishes are compared once more when the background polling ends,
    // with or without a result.
    if (failures === undefined) void pollBatchResult(reply.batchId, LATE).then(() => resendChanged(field, sent, codes));
    return outcomeOf(failures);
  } catch (error) {
    loggerService.error('IFood', `Erro em ${name}`, error);
    return { success: false, error: textFor(error) };
  } finally {
    resendChanged(field, sent, codes);
  }
}

async function readUniqueCodesByItemId(): Promise<Map<string, string>> {
  await requireStore('Integração iFood não configurada.');
  const menu = await fetchCatalogWithItems(false).catch((cause: unknown) => {
    throw new Refusal(UNCONFIRMED, { cause });
  });
  const items = menu.flatMap((category) => category.items);
  const itemsByCode = groupBy(items, ({ externalCode }) => externalCode);
  const dishByCode = dishesByCode(readTiedDishes());
  // The batch names items by code, so an ambiguous code could change the wrong dish. If two items
  // have the code "PIZ", neither qualifies. If an item has the code of a dish that is tied to
  // another item, it doesn't qualify either. A code that no dish has here is fine if only one item
  // has it.
  const isUnique = ({ id, externalCode: code }: IFoodItem) => {
    const owner = dishByCode.get(code ?? undefined);
    return code && itemsByCode.get(code)?.length === 1 && (!owner || IFOOD.sourceIdOf(owner) === id);
  };
  return new Map(items.filter(isUnique).map(({ id, externalCode }) => [id, externalCode!]));
}

/**
 * Queues dishes again that have changed since the batch was sent, because the batch may have overwritten their newer
 * values at iFood.
 */
function resendChanged(field: Field, sent: Product[], codes: Map<string, string>): void {
  const readValue = (dish: Product) => JSON.stringify(FIELDS[field].read(dish));
  const menu = readTiedDishes();
  const [byTie, byCode] = [new Map(menu.map((dish) => [IFOOD.sourceIdOf(dish), dish])), dishesByCode(menu)];
  for (const dish of sent) {
    const itemId = IFOOD.sourceIdOf(dish);
    const dishWithThisCode = byCode.get(codes.get(itemId));
    // The batch may have reached either dish. Say dish 1 was taken off sale by the code "1", and
    // dish 2, which is on sale, got that code meanwhile: dish 2 now differs from what was sent and
    // is queued, while dish 1 is unchanged and isn't.
    for (const now of [byTie.get(itemId), dishWithThisCode]) {
      if (now && readValue(now) !== readValue(dish)) enqueueAt('ifood', now.id, 'product', CHANGED[field]);
    }
    // The dish was deleted in the meantime, and the batch may have put its item back on sale. A
    // dish that has only lost its tie isn't treated as deleted.
    if (!byTie.has(itemId) && !readOffer(dish.id)) repeatRemovalAtIfood(dish);
  }
}

const dishesByCode = (dishes: Product[]) => new Map(dishes.map((dish) => [ownCode(dish.externalCode), dish]));

function outcomeOf(failures: number | undefined): Outcome {
  if (failures === 0) return { success: true };
  const refusal = `O iFood recusou a mudança de ${failures} produto(s). Ela será enviada de novo.`;
  return { success: false, error: failures ? refusal : UNCONFIRMED };
}

/**
 * Waits for a batch's result. Returns how many dishes iFood refused, or undefined if the result didn't come in time.
 */
async function pollBatchResult(batchId: string, { checks, everyMs, longestMs } = SOON): Promise<number | undefined> {
  loggerService.info('IFood', `Iniciando polling do lote: ${batchId}`);
  const givenUpAt = steadyNow() + longestMs;
  // Each check comes after a pause, so the ten quick checks spend 30 of their 40 seconds waiting.
  // Failed requests and unreadable replies use up a check too.
  for (let check = 0; check < checks && steadyNow() < givenUpAt; check++) {
    await wait(everyMs);
    try {
      const request = { method: 'GET', type: 'POLL_BATCH_RESULT', retry: false, silent: true } as const;
      const answer = await ask(path`/batch/${batchId}`, request);
      if (!answer.ok) continue;
      const reply = parseJson(answer.text);
      const { batchStatus, status = 'PENDING', failureCount, results } = isRecord(reply) ? reply : {};
      if (batchStatus === 'COMPLETED' || status === 'COMPLETED') return countFailures(batchId, failureCount, results);
      loggerService.debug('IFood', `Lote ${batchId} status atual: ${String(batchStatus ?? status)}`);
    } catch (error) {
      loggerService.warn('IFood', `Erro ao verificar lote ${batchId}: ${messageOf(error)}`);
    }
  }
  loggerService.warn('IFood', `Timeout ao aguardar conclusão do lote ${batchId}`);
  return undefined;
}

function countFailures(batchId: string, failureCount: unknown, results: unknown): number {
  const refused = recordsOf(results).filter(({ result }) => result === 'ERROR');
  // iFood's own count wins, even if it is 0 or comes without a list of results. The errors are
  // counted only if iFood gives no number.
  const failures = Number(failureCount ?? refused.length);
  loggerService.info('IFood', `Lote ${batchId} COMPLETED com ${failures} falhas.`);
  for (const { resourceId, errorDescription } of refused) {
    const reason = String(errorDescription || 'Erro desconhecido');
    loggerService.warn('IFood', `Falha no item do lote ${batchId}: ${String(resourceId)} - ${reason}`);
  }
  return failures;
}
