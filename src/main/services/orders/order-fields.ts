import { Refusal } from '@main/utils/errors';
import { readInput } from '@main/utils/read-input';
import type { NewOrderLine } from '@shared/channels/orders';
import { type OrderFields, orderFields, orderLines } from '@shared/schemas/orders';
import type { OrderSource } from '@shared/types/values';

/** Who sends an order: a phone or a browser on the restaurant's network, or the program and its own windows. */
export interface Sender {
  isOnNetwork?: boolean;
}

/** Whoever could choose these from a phone could open the register without a PIN, or sell into another day. */
const NOT_THE_NETWORKS_TO_SAY = {
  source: 'counter',
  cashSessionId: undefined,
  createdAt: undefined,
  updatedAt: undefined,
  confirmedAt: undefined,
  readyAt: undefined,
  deliveringAt: undefined,
  deliveredAt: undefined,
} as const;

/** What is said of an order, checked once: it may come from a browser, where a sum that failed arrives as null. */
export function readOrderFields(given: OrderFields, { isOnNetwork = false }: Sender = {}): OrderFields {
  const fields = readInput(orderFields, given);
  return isOnNetwork ? { ...fields, ...NOT_THE_NETWORKS_TO_SAY } : fields;
}

export type NewOrder = OrderFields & { source: OrderSource };

export function readNewOrder(given: OrderFields, sender: Sender): NewOrder {
  const { source, ...fields } = readOrderFields(given, sender);
  if (!source) throw new Refusal('Origem do pedido desconhecida');
  return { ...fields, source };
}

export const readLines = (given: NewOrderLine[]): NewOrderLine[] => readInput(orderLines, given);
