import { readSetting } from '@main/db/settings';
import { loggerService } from '@main/services/logger.service';
import { notificationsService } from '@main/services/notification.service';
import { printerService } from '@main/services/printer.service';
import type { OrderDetails } from '@shared/channels/orders';

/** Whether the settings ask for this order's receipt by itself. */
export function wantsReceipt({ orderType }: OrderDetails): boolean {
  const mode = readSetting('global_auto_print');
  if (mode === true || mode === 'true' || mode === 'all') return true;
  return mode === 'delivery' && orderType === 'delivery';
}

/** A table pays at the end: its receipt is the bill. */
export const wantsReceiptOnConfirmation = (order: OrderDetails): boolean =>
  order.orderType !== 'table' && wantsReceipt(order);

/** At most one receipt and one kitchen ticket. Nobody waits for them. */
export function printAutomatically(order: OrderDetails, { receipt }: { receipt: boolean }): void {
  if (receipt) void print(order, 'full');
  const kitchen = readSetting('global_auto_print_kitchen');
  if (kitchen === true || kitchen === 'true') void print(order, 'kitchen');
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
