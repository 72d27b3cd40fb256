import { readSetting } from '@main/db/settings';
import { loggerService } from '@main/services/logger.service';
import { stockService } from '@main/services/stock.service';
import { Refusal } from '@main/utils/errors';
import type { NewOrderLine } from '@shared/channels/orders';
import type { OrderStatus } from '@shared/types/values';
import { formatDecimal } from '@shared/utils/stock';

/** True if an order with this status has taken its ingredients out of the stock. */
export const holdsStock = (status: OrderStatus): boolean => status !== 'new' && status !== 'cancelled';

/**
 * Takes an order's goods out of the stock, or puts them back. Failures are only logged, so that the order is stored
 * anyway.
 */
export function moveStock(orderId: number, direction: 'decrement' | 'increment'): void {
  try {
    stockService.processOrderStock(orderId, direction);
  } catch (error) {
    const failure = direction === 'decrement' ? 'Erro ao ajustar estoque' : 'Erro ao estornar estoque';
    loggerService.error('OrderService', `${failure} do pedido #${orderId}`, error);
  }
}

export function refuseIfShort(lines: NewOrderLine[]): void {
  if (!readSetting('stock_enabled')) return;
  if (readSetting('stock_allow_negative') && !readSetting('stock_block_negative')) return;
  const { valid, insufficientItems } = stockService.validateOrderStock(lines);
  if (valid) return;
  const missing = insufficientItems.map(({ name, available, required, unit }) => {
    const in_ = unit || 'un';
    return `${name} (Disponível: ${formatDecimal(available)} ${in_}, Solicitado: ${formatDecimal(required)} ${in_})`;
  });
  throw new Refusal(`Estoque insuficiente para os itens: ${missing.join(', ')}`);
}
