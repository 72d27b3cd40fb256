import { Refusal } from '@main/utils/errors';
import { readInput } from '@main/utils/read-input';
import type { SessionUser } from '@shared/channels/auth';
import type { NewOrderLine } from '@shared/channels/orders';
import { type OrderFields, orderFields, orderLines } from '@shared/schemas/orders';
import type { OrderSource } from '@shared/types/values';

/** Who sends an order: a phone or a browser on the restaurant's network, or the program and its own windows. */
export interface Sender {
  isOnNetwork?: boolean;
  /** The team member who is signed in there. */
  waiterId?: number | null;
}

/** A user's number is no team member's. */
export const memberId = (user: SessionUser | undefined): number | null => (user && !user.email ? user.id : null);

/** Whoever could choose these from a phone could sell into another day or shift. */
const NOT_SET_BY_NETWORK = {
  cashSessionId: undefined,
  createdAt: undefined,
  updatedAt: undefined,
  confirmedAt: undefined,
  readyAt: undefined,
  deliveringAt: undefined,
  deliveredAt: undefined,
} as const;

/** What is said of an order, checked once: it may come from a browser, where a sum that failed arrives as null. */
export function readOrderFields(given: OrderFields, { isOnNetwork = false, waiterId }: Sender = {}): OrderFields {
  const fields = readInput(orderFields, given);
  if (!isOnNetwork) return { ...fields, waiterId: fields.waiterId ?? waiterId };
  return {
    ...fields,
    ...NOT_SET_BY_NETWORK,
    source: fields.conversationId ? 'whatsapp' : 'counter',
    waiterId,
  };
}

export type NewOrder = OrderFields & { source: OrderSource };

export function readNewOrder(given: OrderFields, sender: Sender): NewOrder {
  const { source, ...fields } = readOrderFields(given, sender);
  if (!source) throw new Refusal('Origem do pedido desconhecida');
  return { ...fields, source };
}

export const readLines = (given: NewOrderLine[]): NewOrderLine[] => readInput(orderLines, given);
