import { afterCommit } from '@main/db';
import { announce } from '@main/events';
import type { STOCK_ALERT_TYPES } from '@shared/types/values';

import { notificationsService } from '../notification.service';

export type StockAlertType = (typeof STOCK_ALERT_TYPES)[number];

/**
 * Tells the screens after the commit that the stock has changed. `productId` is missing if several products may have
 * changed.
 */
export function emitStockUpdated(productId?: number): void {
  afterCommit(() => announce('stock:updated', { productId }));
}

export function notifyStockAlert(productName: string, type: StockAlertType, stock: number, threshold: number): void {
  afterCommit(() => notificationsService.notifyStockAlert(productName, type, stock, threshold));
}
