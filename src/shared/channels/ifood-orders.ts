import type { Outcome } from '../types/outcome';

export interface CancellationReason {
  cancelCodeId: string;
  description: string;
}

/**
 * Requests about an order, whose id at iFood is `externalOrderId`. An `Outcome` is a success only if iFood has accepted
 * the request.
 */
export interface IFoodOrderChannels {
  'ifood:dispatch': (order: { externalOrderId: string }) => Outcome;
  'ifood:readyToPickup': (order: { externalOrderId: string }) => Outcome;
  /** Returns an empty list if iFood can't be reached. */
  'ifood:getCancellationReasons': (order: { externalOrderId: string }) => CancellationReason[];
  'ifood:requestCancellation': (cancellation: { externalOrderId: string; reasonCode: string }) => Outcome;
  /** Answers a customer who wants to cancel their order: `accept` cancels the order, `deny` keeps it. */
  'ifood:respondToCancellation': (answer: { externalOrderId: string; action: 'accept' | 'deny' }) => Outcome;
  /** Asks iFood to check the code that the customer says when they get the order. */
  'ifood:validateCode': (handOver: { externalOrderId: string; code: string; type: 'pickup' | 'delivery' }) => Outcome;
}
