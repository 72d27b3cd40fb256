import { readSetting } from '@main/db/settings';
import type { Order } from '@shared/types/records';
import type { OrderStatus } from '@shared/types/values';

import { loggerService } from '../logger.service';
import { sendOrderStatus } from './api';

/** Shows a web order's customer how far it is. Fails when the server can't be told now. A paused web menu tells nobody. */
export async function updateOrderStatusOnline({ id, externalId }: Order, status: OrderStatus): Promise<void> {
  if (!externalId || readSetting('digital_menu_paused')) return;
  const shown = status === 'new' ? 'RECEIVED' : status.toUpperCase();
  await sendOrderStatus(externalId, shown);
  loggerService.info(
    'DigitalMenuSync',
    `Status do pedido #${id} (cloud: ${externalId}) atualizado online para ${shown}`,
  );
}
