import { announce } from '@main/events';
import type { TableCallRequest } from '@shared/channels/tables';
import { z } from 'zod';

import { loggerService } from '../logger.service';
import { waiterService } from '../waiter.service';
import { acknowledgeTableCalls, type WebId, webId } from './api';

const text = z.string().nullish().catch(null);
const tableCall = z.object({
  id: webId,
  tableNumber: webId,
  type: z.enum(['WAITER', 'BILL']).catch('WAITER'),
  reason: text,
  paymentMethod: text,
  notes: text,
  createdAt: z.string().optional().catch(undefined),
});

/**
 * The ids of the table calls in the server's last response. It may send them again, but staff must see each only once.
 */
let shown = new Set<WebId>();

/** Shows staff the calls of guests who have asked for a waiter or the bill in the web menu. */
export async function processPendingTableCalls(pending: unknown[]): Promise<void> {
  const calls = pending.flatMap((record) => tableCall.safeParse(record).data ?? []);
  for (const call of calls) if (!shown.has(call.id)) show(call);
  const ids = calls.map(({ id }) => id);
  shown = new Set(ids);
  if (ids.length === 0) return;
  try {
    await acknowledgeTableCalls(ids);
  } catch (error) {
    loggerService.warn('DigitalMenuSync', 'Chamados de mesa não puderam ser confirmados', error);
  }
}

function show(call: TableCallRequest): void {
  const { type, tableNumber, reason, paymentMethod } = call;
  const wish =
    type === 'BILL'
      ? `🧾 PEDIDO DE CONTA — Mesa ${tableNumber}: ${paymentMethod || 'Cartão'}`
      : `🔔 CHAMADO DE GARÇOM — Mesa ${tableNumber}: ${reason || 'Atendimento Geral'}`;
  loggerService.info('DigitalMenuSync', wish);
  announce('table:call', call);
  waiterService.addTableCall(call);
}
