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
  /** Orders that were cancelled a few seconds ago. Their cards are still shown, marked as cancelled. */
  cancelled: readonly OrderListEntry[];
  /** The ids of the products that the chosen station makes. Undefined: all stations are shown. */
  stationProducts?: ReadonlySet<number>;
}

/** The cards on the kitchen's board. A station sees all dishes of an order if it has to make at least one of them. */
export function cardsOf({ active, cancelled, stationProducts }: Queue): KitchenOrder[] {
  // An item that isn't in our menu has no station, so every station sees it.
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
  /** How long ago the order came. For a scheduled order that isn't due yet, the time until it is due. */
  waitingTime: string;
}

/** The kitchen should begin a scheduled order this many minutes before it is due. */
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
  // If this device's clock is slow, `created` can be later than `now`. The order then counts as new.
  const since = created < now ? created : now;
  const minutes = minutesBetween(since, now);
  return {
    urgency: minutes < 10 ? 'fresh' : minutes < 20 ? 'waiting' : 'late',
    waitingTime: formatDistance(since, now, { locale: ptBR, addSuffix: true }),
  };
}

/** The order's number as cards and notices show it: "#0042". */
export const orderNumber = (id: number): string => `#${String(id).padStart(4, '0')}`;

export const cardId = ({ id }: Pick<OrderListEntry, 'id'>): string => `pedido-${id}`;
