/*
 * Keeps the stored iFood disputes in step with iFood, in both directions. Incoming, one handler
 * stores a newly opened dispute, and another works out what a settlement means, moves the stored
 * dispute on and books an agreed refund. Outgoing, an answer from staff goes to iFood first and is
 * recorded locally afterwards. Both directions meet in the stored dispute, which is looked up by
 * iFood's dispute id, so the settlement path makes sure that a row with that id exists before it
 * changes the dispute. Evidence pictures are fetched separately and change no dispute.
 */
import { db } from '@main/db';
import { Refusal } from '@main/utils/errors';
import type { DisputeAnswer, DisputeEvent } from '@shared/channels/disputes';
import { orderDisputes } from '@shared/db/schema';
import { disputedAmount, oneOrMany, reaisOf } from '@shared/utils/disputes';
import { isRecord, type JsonRecord } from '@shared/utils/json';
import { formatMoney } from '@shared/utils/money';
import { and, asc, eq, notInArray, notLike } from 'drizzle-orm';

import { cashierService } from '../cashier.service';
import { financialService } from '../financial.service';
import { loggerService } from '../logger.service';
import { clearCancellationRequest } from '../marketplaces/cancellation-requests';
import { findDispute, applyPartialRefund, moveDispute, openDispute, recordAnswer } from '../marketplaces/disputes';
import { notificationsService } from '../notification.service';
import { ensureValidToken } from './access';
import { fetchIfood, IFOOD_BASE_URL, path, tellIfood } from './api';

/** The SQL condition for iFood's disputes. The ids of 99Food's disputes begin with "99food-". */
export const isIfoodDispute = notLike(orderDisputes.externalDisputeId, '99food-%');

type Status = DisputeEvent['status'];

/** Handles the event that opens a dispute: the customer complains, or wants to change or cancel the order. */
export function handleHandshakeDisputeEvent(metadata: JsonRecord, orderId: string): void {
  const { action, handshakeType = null, handshakeGroup, alternatives, timeoutAction, expiresAt } = metadata;
  const disputeId = textOf(metadata.disputeId);
  const message = requestMessage(metadata);
  loggerService.warn('IFood', `Disputa iniciada para o pedido ${orderId}`, {
    message,
    action,
    disputeId,
    handshakeType,
  });
  // Without an id, later events and answers couldn't be matched to the dispute, so it is logged
  // but not stored.
  if (!disputeId) return;

  const inner = isRecord(metadata.metadata) ? metadata.metadata : undefined;
  // The handshake fields lie beside the inner metadata in the event, but are stored together with
  // it as one JSON text. They come last in the spread, so they win over inner fields of the same
  // name. If there is neither inner metadata nor a type, no metadata is passed on.
  const facts = inner || handshakeType ? { ...inner, handshakeType, handshakeGroup } : undefined;
  // Optional fields are left out, not passed as empty values, when the event lacks them.
  // `timeoutAction` matters later: `settle` reads it to decide whether an expired dispute counts
  // as accepted.
  openDispute({
    externalDisputeId: disputeId,
    orderId,
    action: textOf(action) || 'UNKNOWN',
    message,
    fields: {
      ...(alternatives ? { alternatives: JSON.stringify(alternatives) } : {}),
      ...(facts && { metadata: JSON.stringify(facts) }),
      ...(timeoutAction ? { timeoutAction: textOf(timeoutAction) } : {}),
      ...(expiresAt ? { expiresAt: textOf(expiresAt) } : {}),
    },
    source: 'IFOOD',
    received: metadata,
    title: 'Nova Disputa do iFood',
  });
}

function requestMessage(metadata: JsonRecord): string {
  const text = textOf(metadata.message) || textOf(metadata.reason);
  const notes = customerNotes(metadata);
  // With the text "Item errado" and the notes "Veio frio", the result is "Item errado: Veio frio".
  // If both are the same, the text appears once.
  if (text && notes && text !== notes) return `${text}: ${notes}`;
  return notes || text || 'Iniciada disputa de cancelamento';
}

/** The customer's own words. iFood's app sends them in different fields. */
function customerNotes({ metadata }: JsonRecord): string {
  // The parameter is the whole event, and the fields are read from the metadata nested in it. Of
  // several items, only the first one's reason is used.
  const { message, details, item, items } = isRecord(metadata) ? metadata : {};
  return (
    textOf(message) || textOf(details) || textOf(oneOrMany(item)[0]?.reason) || textOf(oneOrMany(items)[0]?.reason)
  );
}

/**
 * The row must exist before `settle` runs, so `findOrCreateDispute` comes first. A settlement
 * without a dispute id changes no dispute, but still clears the order's cancellation request and
 * notifies the staff.
 */
export function handleHandshakeSettlementEvent(metadata: JsonRecord, orderId: string): void {
  const settlement = readSettlement(metadata);
  const { outcome, disputeId, alternative } = settlement;
  loggerService.info('IFood', `Negociação resolvida para o pedido ${orderId}`, { outcome, disputeId });
  // Only an accepted proposal of the type REFUND gives an amount here. In all other cases the 0
  // keeps the cash desk out of it.
  const refund = outcome === 'ACCEPTED' && alternative?.type === 'REFUND' ? amountOf(alternative) : 0;
  const id = disputeId ? findOrCreateDispute(disputeId, orderId, settlement) : undefined;
  if (id !== undefined) settle(id, settlement, metadata);
  clearCancellationRequest(orderId);
  tellOfSettlement(orderId, settlement);

  // The refund is booked as a cash-out of the current cashier session. Without a session, this
  // step is skipped.
  const session = refund > 0 ? cashierService.getCurrentSession() : undefined;
  if (session) financialService.launchRefundAsCashout(orderId, refund, session, disputeId || null);
}

/**
 * A missing text is an empty string here, never undefined. Whether `alternative` is present
 * changes the meaning of `outcome`: "REJECTED" with an alternative means that the customer refused
 * the proposal, and without one that the restaurant's refusal was processed.
 */
interface Settlement {
  disputeId: string;
  outcome: string;
  alternative: JsonRecord | undefined;
  message: string;
}

function readSettlement(metadata: JsonRecord): Settlement {
  // The proposal may come under either name, and the first that isn't null or undefined is used.
  // If that value isn't an object, the settlement counts as one without a proposal.
  const alternative = metadata.selectedAlternative ?? metadata.selectedDisputeAlternative;
  return {
    disputeId: textOf(metadata.disputeId),
    outcome: textOf(metadata.status),
    alternative: isRecord(alternative) ? alternative : undefined,
    message: customerNotes(metadata) || textOf(metadata.reason),
  };
}

/**
 * The refund booked here and the cash-out in `handleHandshakeSettlementEvent` exclude each other.
 * An accepted proposal gets the status CONCLUDED, which doesn't meet the condition below, while
 * the cash-out needs such a proposal.
 */
function settle(id: number, settlement: Settlement, metadata: JsonRecord): void {
  const { message } = settlement;
  const status = statusAfter(settlement);
  // This finds the row even if iFood changed the id, because `findOrCreateDispute` has already
  // written the new id to it.
  const dispute = findDispute(settlement.disputeId);
  // Some disputes are accepted automatically if the restaurant doesn't answer in time.
  const isAcceptedLate = status === 'EXPIRED' && dispute?.timeoutAction === 'ACCEPT_CANCELLATION';
  // `applyPartialRefund` does nothing if the refund was booked before, when staff accepted the dispute in ZarnFood.
  if (dispute && (status === 'ACCEPTED' || isAcceptedLate))
    applyPartialRefund(dispute, disputedAmount(dispute.metadata));
  // `acknowledged` goes back to false, so a dispute that staff had already read counts as unread
  // after a settlement. A message that is empty or the literal text "null" doesn't replace the
  // stored one.
  moveDispute(
    id,
    { status, acknowledged: false, ...(message && message !== 'null' && { message }) },
    { source: 'IFOOD', status, message: describeSettlement(status, settlement), metadata },
  );
}

/** Returns the id under which iFood's dispute `disputeId` is stored in ZarnFood. */
function findOrCreateDispute(disputeId: string, orderId: string, { outcome, message }: Settlement): number {
  const known = findDispute(disputeId);
  if (known) return known.id;
  // iFood may have changed the dispute's id. So look for an unsettled dispute of the same order.
  const open = db
    .select({ id: orderDisputes.id })
    .from(orderDisputes)
    .where(
      and(eq(orderDisputes.orderId, orderId), notInArray(orderDisputes.status, ['CONCLUDED', 'ACCEPTED', 'REJECTED'])),
    )
    .orderBy(asc(orderDisputes.id))
    .get();
  // The query takes the oldest matching dispute. One whose proposal the customer rejected still
  // matches, because its negotiation goes on.
  if (open) {
    loggerService.info('IFood', `HSS vinculado via orderId ${orderId} (fallback do disputeId ${disputeId})`);
    // The new id must be stored now, since `settle` and later events look the dispute up by it.
    db.update(orderDisputes).set({ externalDisputeId: disputeId }).where(eq(orderDisputes.id, open.id)).run();
    return open.id;
  }
  // The dispute began before the store was paired, so it isn't stored yet.
  loggerService.warn('IFood', 'HSS para disputeId desconhecido — criando registro retroativo');
  // The action is unknown because a settlement doesn't say what the dispute was about. `settle`
  // then runs on this new row as on any other.
  return db
    .insert(orderDisputes)
    .values({
      externalDisputeId: disputeId,
      orderId,
      action: 'UNKNOWN',
      status: (outcome || 'RESOLVED') as Status,
      message: message || 'Resolução recebida do iFood',
    })
    .returning({ id: orderDisputes.id })
    .get().id;
}

/**
 * Translates iFood's outcome into our status. "ACCEPTED" becomes CONCLUDED with a proposal and
 * stays ACCEPTED without one. Other outcomes, such as "EXPIRED", pass through unchanged, and
 * `settle` relies on that. An empty outcome becomes RESOLVED.
 */
function statusAfter({ outcome, alternative }: Settlement): Status {
  if (outcome === 'ALTERNATIVE_REPLIED') return 'ALTERNATIVE_PROPOSED';
  if (outcome === 'ACCEPTED' && alternative) return 'CONCLUDED';
  if (outcome === 'REJECTED' && alternative) return 'ALTERNATIVE_REJECTED_BY_CUSTOMER';
  return (outcome || 'RESOLVED') as Status;
}

function describeSettlement(status: Status, { outcome, alternative, message }: Settlement): string {
  if (status === 'CONCLUDED' || status === 'ACCEPTED') {
    return 'O cliente aceitou a proposta. Negociação concluída com sucesso.';
  }
  if (status === 'ALTERNATIVE_REJECTED_BY_CUSTOMER') {
    return 'O cliente recusou a proposta. Aguardando nova ação do lojista.';
  }
  // Only a rejection without a proposal gets here, because one with a proposal has returned above.
  if (outcome === 'REJECTED') return 'Sua recusa foi processada pelo iFood e encaminhada ao cliente.';
  if (outcome === 'ALTERNATIVE_REPLIED') return 'Proposta recebida pelo iFood e enviada para o cliente.';
  // The customer's words come first, then a description of the proposal, then a general text.
  return message || (describeProposal(alternative, 'Proposta de', 'reembolso:') ?? 'Atualização da negociação');
}

type Notice = { type: 'success' | 'info'; title: string; message: string };

/**
 * Uses `ask` where the customer has reacted and staff may have to act, and the silent `tell` for
 * mere information. Other outcomes, such as "EXPIRED", cause no notice here.
 */
function tellOfSettlement(orderId: string, { outcome, alternative }: Settlement): void {
  const id8 = orderId.slice(0, 8);
  const tell = (notice: Notice) => notificationsService.notifyOfPlatform({ ...notice, data: { orderId }, sound: null });
  const ask = (title: string, message: string) => notificationsService.notifyDispute(title, message, { orderId });

  if (outcome === 'ACCEPTED' && alternative) {
    const message = `Pedido #${id8}: ${acceptedText(alternative)}`;
    tell({ type: 'success', title: '✅ Proposta Aceita pelo Cliente', message });
  } else if (outcome === 'ACCEPTED') {
    tell({
      type: 'success',
      title: '✅ Disputa Concluída',
      message: `A disputa do pedido #${id8} foi ACEITA pelo iFood.`,
    });
  } else if (outcome === 'REJECTED' && alternative) {
    ask('⚠️ Proposta Recusada pelo Cliente', `Pedido #${id8}: O cliente recusou sua proposta. Responda novamente.`);
  } else if (outcome === 'REJECTED') {
    tell({
      type: 'info',
      title: 'Disputa Recusada',
      message: `A recusa da disputa (#${id8}) foi processada pelo iFood.`,
    });
  } else if (outcome === 'ALTERNATIVE_REPLIED' && alternative) {
    tell({
      type: 'info',
      title: 'Proposta Enviada',
      message: `Pedido #${id8}: O iFood enviou sua proposta ao cliente.`,
    });
  } else if (outcome === 'ALTERNATIVE_REPLIED') {
    ask('⚖️ Cliente Respondeu à Proposta', `Pedido #${id8}: O cliente respondeu à sua proposta de negociação.`);
  }
}

function acceptedText(alternative: JsonRecord): string {
  if (alternative.type === 'REFUND') return `Reembolso ${formatMoney(amountOf(alternative))} aceito`;
  return alternative.type === 'ADDITIONAL_TIME' ? 'Tempo adicional aceito pelo cliente' : 'Proposta aceita';
}

/** The ids of the disputes to which an answer is being sent. */
const answering = new Set<string>();

/** Staff may have the dispute open in two windows, so a second answer at the same time is refused. */
export async function respondDispute(answer: DisputeAnswer): Promise<void> {
  const { disputeId } = answer;
  if (answering.has(disputeId))
    throw new Refusal('Outra resposta a esta negociação está sendo enviada. Aguarde um momento.');
  // No `await` stands between the check and this line, so two calls can't both pass the check.
  answering.add(disputeId);
  try {
    await sendAnswer(answer);
  } finally {
    // Also runs when sending fails. Otherwise the dispute would refuse every further answer until
    // the program restarts.
    answering.delete(disputeId);
  }
}

/** Sends the answer to iFood, and stores it only if iFood has accepted it. */
async function sendAnswer(answer: DisputeAnswer): Promise<void> {
  const { disputeId, action, payload } = answer;
  // The action becomes part of the URL, so it must be one of the table's own keys. `Object.hasOwn`
  // ignores inherited names such as "toString", which the `in` operator would let through.
  if (!Object.hasOwn(ANSWERED, action)) throw new Refusal('Resposta desconhecida');
  const [answerPath, body] =
    answer.action === 'alternative'
      ? [path`/order/v1.0/disputes/${disputeId}/alternatives/${answer.payload.alternativeId}`, answer.payload.body]
      : [path`/order/v1.0/disputes/${disputeId}/${action}`, answer.payload ?? {}];
  await tellIfood(answerPath, { type: `DISPUTE_${action.toUpperCase()}`, body });

  // The dispute is read after the wait for iFood, so that changes made in the meantime are seen.
  // If it isn't stored, there is nothing to record, and `respondToCancellationRequest` then
  // updates the order itself.
  const dispute = findDispute(disputeId);
  if (!dispute) return;
  recordAnswer(dispute, {
    agrees: action === 'accept',
    refund: disputedAmount(dispute.metadata),
    status: ANSWERED[action],
    message: describeAnswer(answer),
    metadata: payload,
  });
}

/**
 * The keys are also the list of permitted actions in `sendAnswer`, and "accept" and "reject" are
 * used as the end of the URL. A new key therefore changes what can be sent to iFood.
 */
const ANSWERED = {
  accept: 'ACCEPTED_BY_MERCHANT',
  reject: 'REJECTED_BY_MERCHANT',
  alternative: 'ALTERNATIVE_PROPOSED',
} as const;

function describeAnswer(answer: DisputeAnswer): string {
  if (answer.action === 'alternative') {
    const { body, message } = answer.payload;
    const proposal = describeProposal(body, 'Propôs', 'reembolso de') ?? 'Propôs alternativa';
    return message ? `${proposal}. Mensagem: ${message}` : proposal;
  }
  const { reason } = answer.payload ?? {};
  if (answer.action === 'reject') return reason ? `Recusou a disputa: ${reason}` : 'Recusou a disputa';
  const detail = answer.payload?.detailReason;
  // Absent parts are filtered out. The reason "A" with the detail "B" gives "Aceitou o
  // cancelamento: A (B)", and no payload gives just the first part.
  return ['Aceitou o cancelamento', reason && `: ${reason}`, detail && ` (${detail})`].filter(Boolean).join('');
}

/**
 * Builds the text for both directions, with the wording supplied by the caller. With the verb
 * "Propôs", 10 minutes and the reason "Chuva", it returns "Propôs +10 min: Chuva". It returns
 * undefined if there is neither extra time nor an amount, and the callers then use their own
 * default text.
 */
function describeProposal(proposal: object | undefined, verb: string, refund: string): string | undefined {
  const { type, metadata } = (proposal ?? {}) as JsonRecord;
  const { additionalTimeInMinutes, additionalTimeReason, amount } = isRecord(metadata) ? metadata : {};
  if (type === 'ADDITIONAL_TIME')
    return `${verb} +${textOf(additionalTimeInMinutes)} min: ${textOf(additionalTimeReason)}`;
  return amount ? `${verb} ${refund} ${formatMoney(reaisOf(amount))}` : undefined;
}

const amountOf = ({ metadata }: JsonRecord): number => (isRecord(metadata) ? reaisOf(metadata.amount) : 0);

/**
 * Objects, booleans, null and undefined become an empty string, so that the `||` chains above move
 * on to the next field. The number 0 becomes "0", which counts as present.
 */
const textOf = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : '';

/**
 * Downloads a picture that the customer sent with a complaint. Only iFood's own address is allowed, because the request
 * contains the store's token.
 */
export async function fetchEvidence({ url }: { url: string }): Promise<{ base64: string }> {
  // `canParse` must come first, because `new URL` throws on malformed text. An origin consists of
  // scheme, host and port, so a longer host name that merely begins with iFood's doesn't match.
  if (!URL.canParse(url) || new URL(url).origin !== new URL(IFOOD_BASE_URL).origin) {
    throw new Refusal('URL de evidência inválida (domínio não permitido)');
  }
  const token = await ensureValidToken();
  if (!token) throw new Refusal('Token iFood não disponível');
  const response = await fetchIfood('IFood', url, { silent: true, headers: { Authorization: `Bearer ${token}` } });
  if (!response.ok) throw new Refusal(`Erro ao buscar evidência: ${response.statusText}`);
  const bytes = Buffer.from(await response.arrayBuffer());
  // The result is a complete data URL, not bare base64. The picture counts as JPEG if the response
  // names no content type.
  return { base64: `data:${response.headers.get('content-type') ?? 'image/jpeg'};base64,${bytes.toString('base64')}` };
}
