/*
 * Connects the notification channels to their service. Reading the settings is open to all staff;
 * saving and testing are not.
 */
import { IpcChannel } from '@shared/types/ipc.types';

import { notificationsService } from '../services/notification.service';
import { attempt, done } from './attempt';
import { handle } from './register';

export function registerNotificationsHandlers(): void {
  // Answered by `greetScreen`, not by a plain getter, so look there before using this channel as a
  // simple read.
  handle(IpcChannel.NOTIFICATIONS_GET_CONFIG, () => notificationsService.greetScreen(), 'staff');
  handle(IpcChannel.NOTIFICATIONS_UPDATE_CONFIG, (_event, config) =>
    attempt('Notifications', 'Erro ao salvar notificações', () => notificationsService.updateSettings(config)),
  );
  handle('notification:test', (_event, type) => done(() => notificationsService.tryOut(type)));
}
