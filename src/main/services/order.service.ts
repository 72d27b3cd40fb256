/*
 * Gathers the order functions of the modules in `./orders` into one object, `orderService`, for
 * callers elsewhere in the main process. Its fields point straight at the imported functions, so a
 * call through the service runs the same code as a direct import. Cancelling has a method of its
 * own, which turns the request into a change of status.
 */
import { readInput } from '@main/utils/read-input';
import { cancelReason } from '@shared/schemas/orders';
import type { Outcome } from '@shared/types/outcome';
import type { Canceller } from '@shared/types/values';

import { printOrder } from './orders/auto-print';
import { finalizeSale } from './orders/counter-sale';
import { createOrder } from './orders/creation';
import { sendWhatsAppStatusNotification } from './orders/customer-messages';
import { payOrder } from './orders/payment';
import {
  acknowledgeItemCancellation,
  addNote,
  countOrders,
  findOrders,
  findRequest,
  getOrder,
  getStats,
  listOrders,
} from './orders/records';
import { updateOrderFull } from './orders/rewrite';
import { updateStatus } from './orders/status-changes';

/**
 * Creates, changes and reads orders. If a method is called inside a transaction, it becomes part of that transaction.
 */
export class OrderService {
  readonly listOrders = listOrders;
  readonly countOrders = countOrders;
  readonly getOrder = getOrder;
  readonly findOrders = findOrders;
  readonly findRequest = findRequest;
  readonly getStats = getStats;
  readonly addNote = addNote;
  readonly acknowledgeItemCancellation = acknowledgeItemCancellation;

  readonly createOrder = createOrder;
  readonly finalizeSale = finalizeSale;
  readonly updateOrderFull = updateOrderFull;
  readonly payOrder = payOrder;
  readonly printOrder = printOrder;

  readonly updateStatus = updateStatus;
  readonly sendWhatsAppStatusNotification = sendWhatsAppStatusNotification;

  /**
   * The reason passes through the `cancelReason` schema before `updateStatus` starts, so a reason
   * that throws there leaves the order as it was. `cancelOrder(3, 'Desistiu')` records the
   * restaurant as the one who cancelled.
   */
  cancelOrder(orderId: number, reason: string, cancelledBy: Canceller = 'restaurant'): Outcome {
    return updateStatus(orderId, 'cancelled', { reason: readInput(cancelReason, reason), cancelledBy });
  }
}

export const orderService = new OrderService();
