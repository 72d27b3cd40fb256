/*
 * Answers requests about the program and this computer: system information, error reports,
 * updates, automatic start and the kitchen window. Requests that open something, download, install
 * or change a setting are accepted only from this computer's own windows. System and update
 * information is open to admins on other devices too, and error reports to all staff.
 */
import { IpcChannel } from '@shared/types/ipc.types';

import { errorReporterService } from '../services/error-reporter.service';
import { systemService } from '../services/system.service';
import { updaterService } from '../services/updater.service';
import { waiterService } from '../services/waiter.service';
import { createKitchenWindow, getKitchenWindow } from '../shell/windows';
import { attempt, done } from './attempt';
import { handle } from './register';

export function registerSystemHandlers(): void {
  handle(IpcChannel.SYSTEM_INFO, () => systemService.getInfo());
  handle(IpcChannel.SYSTEM_GET_NETWORK_INFO, () => waiterService.getNetworkInfo());
  handle(IpcChannel.SYSTEM_REPORT_ERROR, (_window, report) => errorReporterService.report(report), 'staff');
  handle(
    IpcChannel.COMMON_OPEN_EXTERNAL_URL,
    (_window, url) => attempt('System', 'Erro ao abrir o endereço', () => systemService.openWebAddress(url)),
    'window',
  );

  handle(IpcChannel.SYSTEM_CHECK_UPDATE, () => updaterService.check());
  // Progress is sent as separate messages to the window that asked. If the caller has no window,
  // the download runs without them.
  handle(
    IpcChannel.SYSTEM_DOWNLOAD_UPDATE,
    ({ window }) => updaterService.download((percent) => window?.send('system:updateProgress', percent)),
    'window',
  );
  // Other devices can't call this, because installing an update ends the program.
  handle(IpcChannel.SYSTEM_INSTALL_UPDATE, (_window, { filePath }) => updaterService.install(filePath), 'window');

  handle(IpcChannel.SYSTEM_GET_AUTO_START, async () => ({ enabled: await systemService.isAutoStartEnabled() }));
  handle(
    IpcChannel.SYSTEM_SET_AUTO_START,
    async (_window, { enabled }) => ({ success: await systemService.setAutoStart(enabled) }),
    'window',
  );

  handle('kitchen:open', () => done(() => createKitchenWindow()), 'window');
  // If the kitchen window isn't open, there is nothing to close and the request does nothing.
  handle('kitchen:close', () => done(() => getKitchenWindow()?.close()), 'window');
  handle('kitchen:isOpen', () => getKitchenWindow() !== undefined, 'window');
}
