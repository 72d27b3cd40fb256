import { Refusal } from '@main/utils/errors';
import { readInput } from '@main/utils/read-input';
import type { SessionUser } from '@shared/channels/auth';
import type { NewOrderLine } from '@shared/channels/orders';
import { type OrderFields, orderFields, orderLines } from '@shared/schemas/orders';
import type { OrderSource } from '@shared/types/values';

/**
 * Where a request with an order comes from: a phone or browser on the restaurant's network (`isOnNetwork`), or this
 * computer itself.
 */
export interface Sender {
  isOnNetwork?: boolean;
  /**
   * The id of the team member who sends the order. Null for users who sign in by e-mail (see `memberId`), and missing
   * if the program adds the order itself.
   */
  waiterId?: number | null;
}

/** Returns the team member's id. Null for users who sign in by e-mail, because their ids come from another table. */
export const memberId = (user: SessionUser | undefined): number | null => (user && !user.email ? user.id : null);

const NOT_SET_BY_NETWORK = {
  cashSessionId: undefined,
  createdAt: undefined,
  updatedAt: undefined,
  confirmedAt: undefined,
  readyAt: undefined,
  deliveringAt: undefined,
  deliveredAt: undefined,
} as const;

/** Validates an order's fields. A device on the network can't choose the order's source, waiter and times. */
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
