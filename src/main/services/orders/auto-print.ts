import { readSetting } from '@main/db/settings';
import { loggerService } from '@main/services/logger.service';
import { notificationsService } from '@main/services/notification.service';
import { printerService } from '@main/services/printer.service';
import type { OrderDetails } from '@shared/channels/orders';
import type { Order } from '@shared/types/records';
import type { OrderType } from '@shared/types/values';

import { getOrder } from './records';

/** Whether the settings ask for the receipts of such orders by themselves. */
export function wantsReceipt(orderType: OrderType | undefined): boolean {
  const mode = readSetting('global_auto_print');
  return mode === 'all' || (mode === 'delivery' && orderType === 'delivery');
}

export function printConfirmedOrder({ id, orderType }: Order): void {
  // A table pays at the end: its receipt is the bill.
  printAutomatically(id, { receipt: orderType !== 'table' && wantsReceipt(orderType) });
}

/** At most one receipt and one kitchen ticket. Nobody waits for them. */
export function printAutomatically(orderId: number, { receipt }: { receipt: boolean }): void {
  const ticket = readSetting('global_auto_print_kitchen');
  const order = receipt || ticket ? getOrder(orderId) : null;
  if (order && receipt) void print(order, 'full');
  if (order && ticket) void print(order, 'kitchen');
}

async function print(order: OrderDetails, type: 'full' | 'kitchen'): Promise<void> {
  const paper = type === 'full' ? 'cupom' : 'cozinha';
  loggerService.info('OrderService', `Auto-print ${paper} para #${order.id}`);
  try {
    await printerService.printOrder(order, type);
  } catch (error) {
    loggerService.error('OrderService', `Erro no auto-print ${paper}`, error);
    notificationsService.notifyPrintFailure(order.id, error);
  }
}
