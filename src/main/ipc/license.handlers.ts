/*
 * Connects channels for the web menu's status, coupons, notices and delivery rules, and for the
 * account, to four services. The saves run inside `attempt` and answer `success: false` on
 * failure, while the plain reads and the account requests let an error reject the request. Reading
 * the menu status, the delivery rules and the slug is open to all staff.
 */
import { IpcChannel } from '@shared/types/ipc.types';

import { cloudAccountService } from '../services/cloud-account.service';
import { deliveryFeesService } from '../services/delivery-fees.service';
import { digitalMenuSyncService } from '../services/digital-menu-sync.service';
import { promotionsService } from '../services/promotions.service';
import { attempt, done } from './attempt';
import { handle } from './register';

/** Requests about the web menu's settings and about the restaurant's account at the central server. */
export function registerLicenseHandlers(): void {
  handle(IpcChannel.DIGITAL_MENU_GET_STATUS, () => digitalMenuSyncService.getStatus(), 'staff');
  // Polling is switched on only by the boolean true. A missing argument, `{}` and `{ active:
  // 'true' }` all switch it off.
  handle(IpcChannel.DIGITAL_MENU_SET_STATUS, (_window, status) =>
    done(() => digitalMenuSyncService.setPollingActive(status?.active === true)),
  );

  handle(IpcChannel.DIGITAL_MENU_GET_COUPONS, () => promotionsService.getCoupons());
  // The second argument, `only`, goes to the service unchanged, here and in the two other saves.
  // It must keep its place after the list or rules.
  handle(IpcChannel.DIGITAL_MENU_SAVE_COUPONS, (_window, coupons, only) =>
    attempt('DigitalMenu', 'Erro ao salvar cupons', () => promotionsService.saveCoupons(coupons, only)),
  );
  handle(IpcChannel.DIGITAL_MENU_GET_NOTIFICATIONS, () => promotionsService.getNotices());
  handle(IpcChannel.DIGITAL_MENU_SAVE_NOTIFICATIONS, (_window, notices, only) =>
    attempt('DigitalMenu', 'Erro ao salvar notificações', () => promotionsService.saveNotices(notices, only)),
  );

  handle(IpcChannel.DIGITAL_MENU_GET_DELIVERY_CONFIG, () => deliveryFeesService.getConfig(), 'staff');

  handle(IpcChannel.DIGITAL_MENU_SAVE_DELIVERY_CONFIG, (_window, rules, only) =>
    attempt('DigitalMenu', 'Erro ao salvar as regras de entrega', () => deliveryFeesService.saveConfig(rules, only)),
  );

  // The service takes its values by position, so their order here matters: email, phone, subject.
  handle(IpcChannel.LICENSE_SCHEDULE_SUPPORT, (_window, { email, phone, subject }) =>
    cloudAccountService.scheduleSupport(email, phone, subject),
  );

  handle(IpcChannel.LICENSE_UPDATE_SLUG, (_window, { restaurantName }) =>
    cloudAccountService.updateSlug(restaurantName),
  );

  handle('license:getSlug', () => cloudAccountService.getMenuAddress(), 'staff');
}
