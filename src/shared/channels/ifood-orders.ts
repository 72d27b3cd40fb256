import type { Outcome } from '../types/outcome';

/** One of the reasons for which iFood lets an order be cancelled. */
export interface CancellationReason {
  cancelCodeId: string;
  description: string;
}

/** What only iFood decides about one of its orders. */
export interface IFoodOrderChannels {
  'ifood:dispatch': (order: { externalOrderId: string }) => Outcome;
  'ifood:readyToPickup': (order: { externalOrderId: string }) => Outcome;
  /** Empty when iFood can't be reached. */
  'ifood:getCancellationReasons': (order: { externalOrderId: string }) => CancellationReason[];
  'ifood:requestCancellation': (cancellation: { externalOrderId: string; reasonCode: string }) => Outcome;
  /** The customer wants to cancel: the restaurant agrees or goes on with the order. */
  'ifood:respondToCancellation': (answer: { externalOrderId: string; action: 'accept' | 'deny' }) => Outcome;
  /** The customer's code, without which iFood doesn't consider the order handed over. */
  'ifood:validateCode': (handOver: { externalOrderId: string; code: string; type: 'pickup' | 'delivery' }) => Outcome;
}
