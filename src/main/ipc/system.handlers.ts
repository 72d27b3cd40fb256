import { IpcChannel } from '@shared/types/ipc.types';
import type { Outcome } from '@shared/types/outcome';

import { appVersion, isPackaged, userDataFolder } from '../config/paths';
import { sqlite } from '../db';
import { cloudAccountService } from '../services/cloud-account.service';
import { errorReporterService } from '../services/error-reporter.service';
import { loggerService } from '../services/logger.service';
import { networkService } from '../services/network.service';
import { updaterService } from '../services/updater.service';
import { waiterService } from '../services/waiter.service';
import { isAutoStartEnabled, openExternal, setAutoStart } from '../shell/system';
import { createKitchenWindow, getKitchenWindow } from '../shell/windows';
import { textFor } from '../utils/errors';
import { handle } from './register';

export function registerSystemHandlers(): void {
  registerInformation();
  registerUpdates();
  registerAutoStart();
  registerKitchenWindow();

  handle(IpcChannel.SYSTEM_REPORT_ERROR, (_event, report) => errorReporterService.report(report), 'staff');
  handle(
    IpcChannel.COMMON_OPEN_EXTERNAL_URL,
    async (_event, url): Promise<Outcome> => {
      if (!isWebAddress(url)) return { success: false, error: 'URL inválida' };
      await openExternal(url);
      return { success: true };
    },
    'window',
  );
}

function registerInformation(): void {
  handle(IpcChannel.SYSTEM_INFO, () => ({
    version: appVersion,
    tenantId: cloudAccountService.getStoreData()?.userId || 'Não ativado',
    dbPath: sqlite.name,
    logPath: loggerService.getLogPath(),
    isPackaged,
    platform: process.platform,
    arch: process.arch,
    userDataPath: userDataFolder,
  }));
  handle(IpcChannel.SYSTEM_GET_NETWORK_INFO, () => ({
    localIp: networkService.getFirstAddress(),
    port: waiterService.getPort(),
    isPackaged,
  }));
}

function registerUpdates(): void {
  handle(IpcChannel.SYSTEM_CHECK_UPDATE, () => {
    try {
      return updaterService.check();
    } catch (error) {
      return { hasUpdate: false, latestVersion: appVersion, error: textFor(error) };
    }
  });
  handle(
    IpcChannel.SYSTEM_DOWNLOAD_UPDATE,
    (event) => updaterService.download((percent) => event?.send('system:updateProgress', percent)),
    'window',
  );
  // It ends the program: nobody does that from a phone.
  handle(IpcChannel.SYSTEM_INSTALL_UPDATE, (_event, { filePath }) => updaterService.install(filePath), 'window');
}

/** A development run is nothing that a computer should start with. */
function registerAutoStart(): void {
  handle(IpcChannel.SYSTEM_GET_AUTO_START, async () => ({ enabled: isPackaged && (await isAutoStartEnabled()) }));
  handle(
    IpcChannel.SYSTEM_SET_AUTO_START,
    async (_event, { enabled }) => {
      if (!isPackaged) return { success: false };
      await setAutoStart(enabled);
      return { success: true };
    },
    'window',
  );
}

function registerKitchenWindow(): void {
  handle(
    'kitchen:open',
    async () => {
      await createKitchenWindow();
      return { success: true } as const;
    },
    'window',
  );
  handle(
    'kitchen:close',
    async () => {
      await getKitchenWindow()?.close();
      return { success: true } as const;
    },
    'window',
  );
  handle('kitchen:isOpen', () => getKitchenWindow() !== undefined, 'window');
}

const isWebAddress = (url: unknown): boolean =>
  typeof url === 'string' && URL.canParse(url) && /^https?:$/.test(new URL(url).protocol);
