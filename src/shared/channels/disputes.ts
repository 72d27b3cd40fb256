import type { orderDisputeEvents, orderDisputes } from '../db/schema';
import type { Order } from '../types/records';

/**
 * A customer's complaint or wish that a marketplace has the restaurant answer. `shared/utils/disputes` reads what it
 * holds as JSON.
 */
export type Dispute = typeof orderDisputes.$inferSelect & { order?: Order | null };

export type DisputeEvent = typeof orderDisputeEvents.$inferSelect;

export interface DisputeDetails extends Dispute {
  /** Newest first. */
  events: DisputeEvent[];
}

export interface DisputeCounts {
  pending: number;
  /** Settled, but nobody has seen it. */
  resolvedUnread: number;
}

/** Money as iFood writes it: whole cents as text. */
interface PlatformAmount {
  value: string;
  currency: 'BRL';
}

/** What the restaurant may offer instead of what was asked. */
export type DisputeProposal =
  | { type: 'REFUND' | 'BENEFIT'; metadata: { amount: PlatformAmount } }
  | { type: 'ADDITIONAL_TIME'; metadata: { additionalTimeInMinutes: number; additionalTimeReason: string } };

export type DisputeAnswer = {
  /** The marketplace's own: `externalDisputeId`, at 99Food without the "99food-" that it begins with here. */
  disputeId: string;
} & (
  | { action: 'accept'; payload?: { reason?: string; detailReason?: string } }
  | { action: 'reject'; payload: { reason: string } }
  /**
   * iFood only, with one of the alternatives that the dispute names. It takes no `message`: that one stays in the
   * history.
   */
  | { action: 'alternative'; payload: { alternativeId: string; body: DisputeProposal; message?: string } }
);
