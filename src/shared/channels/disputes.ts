import type { orderDisputeEvents, orderDisputes } from '../db/schema';
import type { Order } from '../types/records';

/**
 * A complaint or request of a marketplace's customer, which the restaurant must answer. `shared/utils/disputes` reads
 * its JSON columns.
 */
export type Dispute = typeof orderDisputes.$inferSelect & { order?: Order | null };

export type DisputeEvent = typeof orderDisputeEvents.$inferSelect;

export interface DisputeDetails extends Dispute {
  /** The dispute's history, newest first. */
  events: DisputeEvent[];
}

export interface DisputeCounts {
  pending: number;
  /** The number of settled disputes that staff haven't looked at yet. */
  resolvedUnread: number;
}

/** Money in iFood's form: "1050" means R$ 10,50. */
interface PlatformAmount {
  value: string;
  currency: 'BRL';
}

/** The restaurant's counter-offer in a dispute: money (`REFUND`), a voucher (`BENEFIT`) or a later delivery. */
export type DisputeProposal =
  | { type: 'REFUND' | 'BENEFIT'; metadata: { amount: PlatformAmount } }
  | { type: 'ADDITIONAL_TIME'; metadata: { additionalTimeInMinutes: number; additionalTimeReason: string } };

export type DisputeAnswer = {
  /** The dispute's `externalDisputeId`, without its prefix "99food-" if it has one. */
  disputeId: string;
} & (
  | { action: 'accept'; payload?: { reason?: string; detailReason?: string } }
  | { action: 'reject'; payload: { reason: string } }
  /** A counter-offer, which only iFood allows. `message` isn't sent to iFood, only stored in the dispute's history. */
  | { action: 'alternative'; payload: { alternativeId: string; body: DisputeProposal; message?: string } }
);
