import { Refusal } from '@main/utils/errors';
import type { Dispute, DisputeAnswer } from '@shared/channels/disputes';
import { orderDisputes } from '@shared/db/schema';
import { type JsonRecord, parseJson } from '@shared/utils/json';
import { like } from 'drizzle-orm';

import { findDispute, moveDispute, openDispute, recordAnswer } from '../marketplaces/disputes';
import { findByExternalId } from '../marketplaces/orders';
import { ninefood } from './access';
import { askNinefood, eventFields } from './api';

/** 99Food has no ids for disputes. Ours are made of the order's id, such as "99food-cancel-5764607523034880001". */
const PREFIX = '99food-';
export const IS_FROM_NINEFOOD = like(orderDisputes.externalDisputeId, `${PREFIX}%`);

const REQUESTS = {
  cancel: { action: 'CANCELLATION', reason: 'Solicitado pelo cliente no app 99Food' },
  refund: { action: 'PARTIAL_CANCELLATION', reason: 'Solicitado reembolso pelo cliente' },
} as const;

/** Opens a dispute, because the customer wants to cancel the order or to get money back. */
export function openRequest(
  kind: keyof typeof REQUESTS,
  { orderId, payload, fields }: { orderId: string; payload: JsonRecord; fields: JsonRecord },
): void {
  // If the order is already cancelled, the request came too late, and there is nothing left to answer.
  if (kind === 'cancel' && findByExternalId(orderId)?.status === 'cancelled') return;
  const { action, reason } = REQUESTS[kind];
  const externalDisputeId = `${PREFIX}${kind}-${orderId}`;
  // 99Food may send the same request again, even after staff have answered it. It then has the same `apply_id`.
  if (fields.apply_id && fields.apply_id === applyIdOf(findDispute(externalDisputeId))) return;
  openDispute({
    externalDisputeId,
    orderId,
    action,
    message: String(fields.reason || fields.apply_reason || reason),
    fields: { metadata: JSON.stringify(payload) },
    source: '99FOOD',
    received: payload,
    title: 'Nova Solicitação 99Food',
  });
}

/** 99Food's id for the customer's last request in a dispute. 99Food accepts no answer without it. */
const applyIdOf = (dispute: Dispute | undefined): unknown => eventFields(parseJson(dispute?.metadata)).apply_id;

/** Closes an open cancellation request, because the order was cancelled before staff have answered. */
export function resolveCancellation(orderId: string, payload: JsonRecord): void {
  const dispute = findDispute(`${PREFIX}cancel-${orderId}`);
  if (dispute?.status !== 'PENDING') return;
  moveDispute(
    dispute.id,
    { status: 'RESOLVED', message: 'Cancelado pela 99Food ou sistema.' },
    { source: '99FOOD', status: 'RESOLVED', message: 'Cancelado pela 99Food', metadata: payload },
  );
}

/** Sends 99Food the restaurant's answer to a dispute. It is stored only after 99Food has accepted it. */
export async function respondDispute({ disputeId, action, payload }: DisputeAnswer): Promise<void> {
  if (action !== 'accept' && action !== 'reject') throw new Refusal('Resposta desconhecida');
  const dispute = findDispute(PREFIX + disputeId);
  if (!dispute) throw new Refusal('Disputa não encontrada');
  const agrees = action === 'accept';
  const reason = payload?.reason || (agrees ? 'Aceito' : 'Recusado');
  await sendAnswer(dispute, { apply_id: applyIdOf(dispute), agree: agrees, reason });
  recordAnswer(dispute, {
    agrees,
    status: agrees ? 'ACCEPTED_BY_MERCHANT' : 'REJECTED_BY_MERCHANT',
    message: agrees ? 'Cancelamento aceito pela loja' : `Cancelamento recusado: ${reason}`,
  });
}

/** Sends the answer without retries, because we don't know what 99Food does with a second one. */
async function sendAnswer({ action, orderId }: Dispute, answer: object): Promise<void> {
  if (!(await ninefood.ensureValidToken())) throw new Refusal('Token inválido');
  const kind = action === REQUESTS.refund.action ? 'refund' : 'cancel';
  const body = { app_shop_id: ninefood.get()?.merchantId, ...answer };
  const { errno, errmsg } = await askNinefood(`/v1/order/apply/${kind}`, { orderId, body, maxTries: 1 });
  if (errno !== 0) throw new Refusal(errmsg || 'Erro na API 99Food');
}
