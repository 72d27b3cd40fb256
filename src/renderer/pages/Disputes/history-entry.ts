import { formatCurrency } from '@renderer/lib/format';
import type { DisputeEvent } from '@shared/channels/disputes';
import { picturesIn, readFacts, reaisOf } from '@shared/utils/disputes';
import { isRecord, parseJson } from '@shared/utils/json';

import { DISPUTE_REASON_LABELS } from './dispute-labels';

export interface HistoryEntry {
  who: 'restaurant' | 'platform' | 'system';
  text: string;
  /**
   * The proposed or accepted settlement, such as "Valor: R$ 12,50". Undefined if there is none, or if `text` already
   * contains it.
   */
  offer?: string;
  /** The URLs of the customer's photos. */
  pictures: string[];
}

const WHO = { MERCHANT: 'restaurant', IFOOD: 'platform', '99FOOD': 'system' } as const;

export function readEntry({ source, status, message, metadata }: DisputeEvent): HistoryEntry {
  const told = parseJson(metadata);
  const record = isRecord(told) ? told : {};
  const offer = status === 'ALTERNATIVE_PROPOSED' && source === 'MERCHANT' ? record.body : chosenAlternative(record);
  const text = textOf(message);
  const offered = isRecord(offer) ? describeOffer(offer) : undefined;
  return {
    who: WHO[source] ?? 'system',
    text,
    offer: offered && containsText(text, offered.replace('Valor: ', '')) ? undefined : offered,
    pictures: picturesIn(readFacts(record.metadata)),
  };
}

/** True if `text` contains `words`. All spaces count as equal, because "R$ 12,50" may contain a no-break space. */
const containsText = (text: string, words: string) => text.replace(/\s/g, ' ').includes(words.replace(/\s/g, ' '));

const chosenAlternative = ({ selectedAlternative, selectedDisputeAlternative }: Record<string, unknown>) =>
  selectedAlternative ?? selectedDisputeAlternative;

function textOf(message: string | null): string {
  if (!message || message === 'null') return 'Ação automática ou sem mensagem detalhada.';
  // Some entries contain the proposal as JSON, as it was sent to iFood.
  const offer = message.startsWith('{') ? parseJson(message) : undefined;
  if (!isRecord(offer)) return message.replace(/[A-Z]+(_[A-Z]+)+/g, (code) => DISPUTE_REASON_LABELS[code] ?? code);
  if (offer.type === 'ADDITIONAL_TIME') return `Proposta de ${describeOffer(offer)}`;
  return offer.type === 'REFUND' ? `Proposta de reembolso: ${describeAmount(offer) ?? ''}` : message;
}

/** Describes a proposal, for example "+20 min: Alta Demanda na Loja" or "Valor: R$ 12,50". */
function describeOffer(offer: Record<string, unknown>): string {
  const { additionalTimeInMinutes, additionalTimeReason } = isRecord(offer.metadata) ? offer.metadata : {};
  if (offer.type === 'ADDITIONAL_TIME') {
    const reason = String(additionalTimeReason ?? '');
    return `+${String(additionalTimeInMinutes)} min: ${DISPUTE_REASON_LABELS[reason] ?? reason}`;
  }
  const amount = describeAmount(offer);
  return amount ? `Valor: ${amount}` : `Tipo: ${String(offer.type)}`;
}

function describeAmount({ metadata }: Record<string, unknown>): string | undefined {
  const { amount } = isRecord(metadata) ? metadata : {};
  return amount ? formatCurrency(reaisOf(amount)) : undefined;
}
