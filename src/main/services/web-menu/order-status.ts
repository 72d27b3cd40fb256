import { readSetting } from '@main/db/settings';
import type { Order } from '@shared/types/records';
import type { OrderStatus } from '@shared/types/values';

import { loggerService } from '../logger.service';
import type { StatusAnswer } from '../outlets';
import { sendOrderStatus } from './api';

export async function updateOrderStatusOnline({ id, externalId }: Order, status: OrderStatus): Promise<StatusAnswer> {
  // While the web menu is paused, nothing is sent. 'accepted' keeps the caller from sending the status later.
  if (!externalId || readSetting('digital_menu_paused')) return 'accepted';
  const shown = status === 'new' ? 'RECEIVED' : status.toUpperCase();
  const answer = await sendOrderStatus(externalId, shown);
  if (answer === 'accepted') {
    const text = `Status do pedido #${id} (cloud: ${externalId}) atualizado online para ${shown}`;
    loggerService.info('DigitalMenuSync', text);
  }
  return answer;
}
