import { Refusal } from '@main/utils/errors';
import type { DisputeAnswer } from '@shared/channels/disputes';
import { orderDisputes } from '@shared/db/schema';
import { isRecord, type JsonRecord, parseJson } from '@shared/utils/json';
import { like } from 'drizzle-orm';

import { findDispute, moveDispute, openDispute, recordAnswer } from '../marketplaces/disputes';
import { findByExternalId } from '../marketplaces/orders';
import { ninefood } from './access';
import { fetchNinefood, NINEFOOD_BASE_URL } from './api';

/** 99Food has no numbers for disputes: theirs are made of the order's. */
const PREFIX = '99food-';
export const NINEFOODS_OWN = like(orderDisputes.externalDisputeId, `${PREFIX}%`);

const REQUESTS = {
  cancel: { action: 'CANCELLATION', reason: 'Solicitado pelo cliente no app 99Food' },
  refund: { action: 'PARTIAL_CANCELLATION', reason: 'Solicitado reembolso pelo cliente' },
} as const;

/** The customer wants the order called off, or money back. */
export function openRequest(
  kind: keyof typeof REQUESTS,
  { orderId, payload }: { orderId: string; payload: JsonRecord },
): void {
  // The request came after its own end.
  if (kind === 'cancel' && findByExternalId(orderId)?.status === 'cancelled') return;
  const { action, reason } = REQUESTS[kind];
  const inner = isRecord(payload.data) ? payload.data : {};
  openDispute({
    externalDisputeId: `${PREFIX}${kind}-${orderId}`,
    orderId,
    action,
    message: String(payload.reason || inner.reason || reason),
    fields: { metadata: JSON.stringify(payload) },
    source: '99FOOD',
    received: payload,
    title: 'Nova Solicitação 99Food',
  });
}

/** The order is off, whatever the restaurant would have answered. */
export function resolveCancellation(orderId: string, payload: JsonRecord): void {
  const dispute = findDispute(`${PREFIX}cancel-${orderId}`);
  if (dispute?.status !== 'PENDING') return;
  moveDispute(
    dispute.id,
    { status: 'RESOLVED', message: 'Cancelado pela 99Food ou sistema.' },
    { source: '99FOOD', status: 'RESOLVED', message: 'Cancelado pela 99Food', metadata: payload },
  );
}

/** Gives 99Food the restaurant's answer; only what it has taken is written down here. */
export async function respondDispute({ disputeId, action, payload }: DisputeAnswer): Promise<void> {
  if (action !== 'accept' && action !== 'reject') throw new Refusal('Resposta desconhecida');
  const dispute = findDispute(PREFIX + disputeId);
  if (!dispute) throw new Refusal('Disputa não encontrada');
  const agrees = action === 'accept';
  const reason = payload?.reason || (agrees ? 'Aceito' : 'Recusado');
  await tellOfAnswer(dispute.action === 'PARTIAL_CANCELLATION' ? 'refund' : 'cancel', {
    order_id: dispute.orderId,
    agree: agrees,
    reason,
  });
  recordAnswer(dispute, {
    agrees,
    status: agrees ? 'ACCEPTED_BY_MERCHANT' : 'REJECTED_BY_MERCHANT',
    message: agrees ? 'Cancelamento aceito pela loja' : `Cancelamento recusado: ${reason}`,
  });
}

/** These calls have a form of their own, and are made once: nobody knows what a second answer does. */
async function tellOfAnswer(kind: 'cancel' | 'refund', answer: object): Promise<void> {
  const token = await ninefood.ensureValidToken();
  if (!token) throw new Refusal('Token inválido');
  const response = await fetchNinefood(`${NINEFOOD_BASE_URL}/v1/order/apply/${kind}`, {
    method: 'POST',
    headers: { auth_token: token, 'Content-Type': 'application/json' },
    body: JSON.stringify({ app_shop_id: ninefood.get()?.merchantId, ...answer }),
  });
  const reply = parseJson(await response.text());
  const { error_no: number, error_msg: message } = isRecord(reply) ? reply : {};
  if (!response.ok || number !== 0) throw new Refusal(message ? String(message) : 'Erro na API 99Food');
}
