import type { Dispute } from '@shared/channels/disputes';
import { stageOf } from '@shared/utils/disputes';
import { mentions } from '@shared/utils/search';

export interface DisputeFilter {
  search: string;
  /** True: only finished disputes. False: only those that staff or the customer must still answer. */
  isHistory: boolean;
}

export const filterDisputes = (disputes: Dispute[], { search, isHistory }: DisputeFilter, now = new Date()) =>
  disputes.filter((dispute) => (stageOf(dispute, now) === 'finished') === isHistory && matchesSearch(dispute, search));

const matchesSearch = ({ orderId, order, message }: Dispute, search: string): boolean =>
  [orderReference({ orderId, order }), orderId, order?.externalCustomerName, message].some((text) =>
    mentions(text, search),
  );

/**
 * The order's number, such as "#12". If the order isn't stored in ZarnFood, the start of the marketplace's order id.
 */
export const orderReference = ({ orderId, order }: Pick<Dispute, 'orderId' | 'order'>): string =>
  `#${order?.id ?? orderId.slice(0, 8)}`;

export const secondsUntil = (deadline: Date, now: Date): number =>
  Math.max(0, Math.floor((deadline.getTime() - now.getTime()) / 1000));

export const isUrgent = (secondsLeft: number): boolean => secondsLeft < 120;
