import { readSetting } from '@main/db/settings';
import type { Order } from '@shared/types/records';
import type { OrderStatus } from '@shared/types/values';

import { loggerService } from '../logger.service';
import type { StatusAnswer } from '../outlets';
import { sendOrderStatus } from './api';

/**
 * Sends an order's status to the web menu, where the customer sees it. If the web menu is paused, the status is never
 * sent, not even later. Rejects if the server doesn't answer.
 */
export async function updateOrderStatusOnline({ id, externalId }: Order, status: OrderStatus): Promise<StatusAnswer> {
  if (!externalId || readSetting('digital_menu_paused')) return 'accepted';
  const shown = status === 'new' ? 'RECEIVED' : status.toUpperCase();
  const answer = await sendOrderStatus(externalId, shown);
  if (answer === 'accepted') {
    const text = `Status do pedido #${id} (cloud: ${externalId}) atualizado online para ${shown}`;
    loggerService.info('DigitalMenuSync', text);
  }
  return answer;
}
