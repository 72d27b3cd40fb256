/*
 * Reports facts about the running installation, passes the auto-start setting on to the shell and
 * opens web addresses outside the app. It keeps no state of its own, so the answers come from the
 * services and paths at the time of the call.
 */
import { Refusal } from '@main/utils/errors';
import type { SystemInfo } from '@shared/channels/system';

import { appVersion, isPackaged, userDataFolder } from '../config/paths';
import { sqlite } from '../db';
import { isAutoStartEnabled, openExternal, setAutoStart } from '../shell/system';
import { cloudAccountService } from './cloud-account.service';
import { loggerService } from './logger.service';

class SystemService {
  getInfo(): SystemInfo {
    return {
      version: appVersion,
      tenantId: cloudAccountService.getStoreData()?.userId || 'Não ativado',
      dbPath: sqlite.name,
      logPath: loggerService.getLogPath(),
      isPackaged,
      platform: process.platform,
      arch: process.arch,
      userDataPath: userDataFolder,
    };
  }

  /** True if ZarnFood starts together with the operating system. Always false during development. */
  async isAutoStartEnabled(): Promise<boolean> {
    return isPackaged && (await isAutoStartEnabled());
  }

  async setAutoStart(enabled: boolean): Promise<boolean> {
    if (isPackaged) await setAutoStart(enabled);
    // Tells whether the setting was passed on at all, not which value it now has.
    return isPackaged;
  }

  async openWebAddress(url: string): Promise<void> {
    // Parsing comes before the protocol test, because `new URL` throws on text that isn't a URL.
    const isWebAddress = typeof url === 'string' && URL.canParse(url) && /^https?:$/.test(new URL(url).protocol);
    if (!isWebAddress) throw new Refusal('URL inválida');
    await openExternal(url);
  }
}

export const systemService = new SystemService();
