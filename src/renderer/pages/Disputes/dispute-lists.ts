import type { Dispute } from '@shared/channels/disputes';
import { stageOf } from '@shared/utils/disputes';
import { mentions } from '@shared/utils/search';

export interface DisputeFilter {
  search: string;
  /** Those that are over, instead of those that somebody still has to answer. */
  isHistory: boolean;
}

export const filterDisputes = (disputes: Dispute[], { search, isHistory }: DisputeFilter, now = new Date()) =>
  disputes.filter((dispute) => (stageOf(dispute, now) === 'finished') === isHistory && matchesSearch(dispute, search));

/** A search for "#12" means the number that the list shows. */
const matchesSearch = ({ orderId, order, message }: Dispute, search: string): boolean =>
  [orderReference({ orderId, order }), orderId, order?.externalCustomerName, message].some((text) =>
    mentions(text, search),
  );

/** "#12"; an order that isn't stored here goes by the marketplace's own number. */
export const orderReference = ({ orderId, order }: Pick<Dispute, 'orderId' | 'order'>): string =>
  `#${order?.id ?? orderId.slice(0, 8)}`;

/** Whole seconds until the marketplace decides by itself; 0 once it has. */
export const secondsUntil = (deadline: Date, now: Date): number =>
  Math.max(0, Math.floor((deadline.getTime() - now.getTime()) / 1000));

/** So little time is left that somebody must answer now. */
export const isUrgent = (seconds: number): boolean => seconds < 120;
