import { setTimeout as wait } from 'node:timers/promises';

import { messageOf, Refusal } from '@main/utils/errors';
import type { Product } from '@shared/types/records';
import { isRecord, parseJson, recordsOf } from '@shared/utils/json';

import { loggerService } from '../../logger.service';
import { isOffered, priceAt } from '../../marketplaces/catalogue/offer';
import { parseExternalCode } from '../../menu/external-code';
import { path } from '../api';
import { ask, refusedBy } from './client';
import { availability, IFOOD } from './item-payload';

/** Half a minute in all. Small batches are done almost at once. */
const WAITS_MS = [500, 1000, 1500, ...Array<number>(9).fill(3000)];

/** Whether each of the products is on sale at iFood, in one go. What iFood was never told of is passed over. */
export const batchUpdateStatus = (products: Product[]): Promise<void> =>
  update('status', products, (product) => ({ status: availability(isOffered(product)) }));

export const batchUpdatePrices = (products: Product[]): Promise<void> =>
  update('price', products, (product) => ({ price: { value: priceAt(IFOOD, product) } }));

const FAILURES = {
  status: { type: 'BATCH_UPDATE_STATUS', text: 'Erro ao atualizar status em lote' },
  price: { type: 'BATCH_UPDATE_PRICES', text: 'Erro ao atualizar preços em lote' },
};

async function update(
  field: keyof typeof FAILURES,
  products: Product[],
  changeOf: (product: Product) => object,
): Promise<void> {
  const body = products.flatMap((product) => {
    const { itemId, externalCode } = parseExternalCode(product.externalCode);
    return itemId ? [{ externalCode, ...changeOf(product), resources: ['ITEM'] }] : [];
  });
  if (body.length === 0) return;

  const { type, text } = FAILURES[field];
  const answer = await ask(`/products/${field}`, { method: 'PATCH', body, type });
  if (!answer.ok) throw refusedBy(answer, text);
  const reply = parseJson(answer.text);
  if (isRecord(reply) && typeof reply.batchId === 'string') await pollBatchResult(reply.batchId);
}

/** Returns once iFood has done all of the batch. */
async function pollBatchResult(batchId: string): Promise<void> {
  for (const pause of WAITS_MS) {
    await wait(pause);
    const failures = await countFailures(batchId);
    if (failures === 0) return;
    if (failures) throw new Refusal(`O iFood recusou a mudança de ${failures} produto(s).`);
  }
  throw new Refusal('O iFood ainda não confirmou a mudança. Confira o cardápio no iFood em alguns minutos.');
}

/** Undefined while the batch isn't done. */
async function countFailures(batchId: string): Promise<number | undefined> {
  try {
    const answer = await ask(path`/batch/${batchId}`, { method: 'GET', isPatient: false, type: 'POLL_BATCH_RESULT' });
    const reply = answer.ok ? parseJson(answer.text) : undefined;
    if (!isRecord(reply) || (reply.batchStatus ?? reply.status) !== 'COMPLETED') return undefined;
    const failed = recordsOf(reply.results).filter(({ result }) => result === 'ERROR');
    for (const { resourceId, errorDescription = 'Erro desconhecido' } of failed) {
      loggerService.warn(
        'IFood',
        `Falha no item do lote ${batchId}: ${String(resourceId)} - ${String(errorDescription)}`,
      );
    }
    return Number(reply.failureCount ?? failed.length);
  } catch (error) {
    loggerService.warn('IFood', `Erro ao verificar lote ${batchId}: ${messageOf(error)}`);
    return undefined;
  }
}
