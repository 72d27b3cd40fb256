import { parseDbDate } from '@renderer/lib';
import type { OrderLine, OrderListEntry } from '@shared/channels/orders';
import { minutesBetween } from '@shared/utils/dates';
import { formatDistance } from 'date-fns/formatDistance';
import { ptBR } from 'date-fns/locale/pt-BR';

export interface KitchenOrder extends OrderListEntry {
  items: OrderLine[];
  isCancelled: boolean;
}

interface Queue {
  active: readonly OrderListEntry[];
  /** Taken off the board a moment ago. */
  cancelled: readonly OrderListEntry[];
  /** The products of the chosen station; undefined for all stations. */
  stationProducts?: ReadonlySet<number>;
}

/** What the kitchen has to do: a station sees the whole of every order that it has a part in. */
export function cardsOf({ active, cancelled, stationProducts }: Queue): KitchenOrder[] {
  // Whose it is, where it is no product of ours, only the cooks know.
  const isForStation = ({ productId }: OrderLine) =>
    !stationProducts || productId === null || stationProducts.has(productId);
  const toCard = (isCancelled: boolean) => (order: OrderListEntry) => ({
    ...order,
    items: (order.items ?? []).filter(({ needsPreparation }) => needsPreparation),
    isCancelled,
  });
  return [...active.map(toCard(false)), ...cancelled.map(toCard(true))].filter(({ items }) => items.some(isForStation));
}

export type Urgency = 'fresh' | 'waiting' | 'late';

export interface Wait {
  urgency: Urgency;
  /** "há 12 minutos"; of a scheduled order "em 5 horas". */
  waitingTime: string;
}

/** Within it, a scheduled order is to be begun. */
const PREPARED_WITHIN_MIN = 60;

type Timed = Pick<OrderListEntry, 'createdAt'> & Partial<Pick<OrderListEntry, 'orderTiming' | 'deliveryDateTime'>>;

export function waitOf({ createdAt, orderTiming, deliveryDateTime }: Timed, now: Date): Wait {
  const due = orderTiming === 'SCHEDULED' ? parseDbDate(deliveryDateTime) : undefined;
  if (due && due > now) {
    return {
      urgency: minutesBetween(now, due) > PREPARED_WITHIN_MIN ? 'fresh' : 'waiting',
      waitingTime: formatDistance(due, now, { locale: ptBR, addSuffix: true }),
    };
  }
  const created = parseDbDate(createdAt) ?? now;
  // A tablet's clock may be behind the hub's: nobody waits since tomorrow.
  const since = created < now ? created : now;
  const minutes = minutesBetween(since, now);
  return {
    urgency: minutes < 10 ? 'fresh' : minutes < 20 ? 'waiting' : 'late',
    waitingTime: formatDistance(since, now, { locale: ptBR, addSuffix: true }),
  };
}

/** "#0042" */
export const orderNumber = (id: number): string => `#${String(id).padStart(4, '0')}`;

/** The card's place on the page. */
export const cardId = ({ id }: Pick<OrderListEntry, 'id'>): string => `pedido-${id}`;
