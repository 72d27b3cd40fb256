/*
 * Compares the running version with the stored `latest_version`, downloads the installer and
 * starts it. `install` accepts only the path that `download` writes to, and has the signature
 * checked before the file is opened. Both report a failure as an `Outcome` with a message instead
 * of throwing. The network, the signature check, the shell and quitting come in through `Outside`,
 * so tests can replace them.
 */
import { createWriteStream, existsSync } from 'node:fs';
import { rename, rm } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { pipeline } from 'node:stream/promises';

import type { Outcome } from '@shared/types/outcome';

import { APP_CONFIG } from '../config/app.config';
import { appVersion, tempFolder } from '../config/paths';
import { readSetting } from '../db/settings';
import { openPath, quit } from '../shell/system';
import { messageOf, textFor } from '../utils/errors';
import { whenFree } from '../utils/files';
import { loggerService } from './logger.service';
import { hasValidSignature } from './updates/installer-signature';

const INSTALLER_URL = new URL('/download/zarnfood.exe', APP_CONFIG.CARDAPIO_URL).href;
export const INSTALLER_FILE = join(tempFolder, 'zarnfood_update.exe');

/**
 * How long the program waits before it ends, so that the installer has time to start.
 */
const QUIT_DELAY_MS = 500;

/**
 * Compares groups of digits as numbers: 1.2.10 comes after 1.2.5, while plain text order would put
 * it before.
 */
const versionOrder = new Intl.Collator('en', { numeric: true, sensitivity: 'base' });

interface Outside {
  fetch: typeof globalThis.fetch;
  isTrusted: (file: string) => Promise<boolean>;
  open: (file: string) => Promise<void>;
  quit: () => unknown;
  /** A download that receives no data for this long has failed. */
  longestSilenceMs: number;
}

/** Finds, downloads and starts the installer of a newer version. */
export class UpdaterService {
  private readonly outside: Outside;
  /**
   * Two downloads at once would write to the same ".part" file, so a second one is refused while
   * this is true.
   */
  private isDownloading = false;

  constructor(outside: Outside) {
    this.outside = outside;
  }

  check(): { hasUpdate: boolean; latestVersion: string } {
    // If no latest version is stored, the program's own version is compared with itself, and no
    // update is offered.
    const latestVersion = readSetting('latest_version') || appVersion;
    return { hasUpdate: versionOrder.compare(latestVersion, appVersion) > 0, latestVersion };
  }

  /**
   * Downloads the installer. `onProgress` gets the percentage, but is only called if the server sends the file's size.
   */
  async download(onProgress: (percent: number) => void): Promise<Outcome<{ path: string }>> {
    if (this.isDownloading) return { success: false, error: 'O download já está em andamento.' };
    this.isDownloading = true;
    try {
      await this.fetchInstaller(onProgress);
      return { success: true, path: INSTALLER_FILE };
    } catch (error) {
      loggerService.error('Updater', `Download failed: ${messageOf(error)}`, error);
      return { success: false, error: 'Falha no download da atualização.' };
    } finally {
      // Also runs after a failure; otherwise no further download could start until the program is
      // restarted.
      this.isDownloading = false;
    }
  }

  /** Opens the downloaded installer and ends the program, so that its files can be replaced. Refuses any other file. */
  async install(filePath: string): Promise<Outcome> {
    try {
      if (!existsSync(filePath)) return refuse('Arquivo do instalador não encontrado no temp.');
      if (resolve(filePath) !== INSTALLER_FILE) return refuse('Este arquivo não é o instalador baixado pelo sistema.');
      if (!(await this.outside.isTrusted(INSTALLER_FILE))) {
        return refuse(
          'O instalador não tem uma assinatura digital válida e não foi aberto. Baixe a atualização de novo; se continuar, chame o suporte.',
        );
      }
      loggerService.info('Updater', `Opening installer via shell: ${INSTALLER_FILE}`);
      try {
        await this.outside.open(INSTALLER_FILE);
      } catch (error) {
        loggerService.error('Updater', `Failed to open installer: ${messageOf(error)}`, error);
        return refuse(`Falha ao abrir o instalador: ${textFor(error)}`);
      }
      // The delay also lets this method return its success before the program ends.
      setTimeout(() => void this.outside.quit(), QUIT_DELAY_MS);
      return { success: true };
    } catch (error) {
      loggerService.error('Updater', `Install failed: ${messageOf(error)}`, error);
      return refuse(`Falha ao iniciar o instalador: ${textFor(error)}`);
    }
  }

  /** Downloads to a ".part" file, which is renamed once it is complete. */
  private async fetchInstaller(onProgress: (percent: number) => void): Promise<void> {
    const draft = `${INSTALLER_FILE}.part`;
    const silence = new AbortController();
    // Aborts the request and the pipeline through the same signal. The countdown starts before the
    // request, so a server that never answers counts as silent too.
    const timer = setTimeout(() => silence.abort(new Error('No data received')), this.outside.longestSilenceMs);
    try {
      await removeOldInstaller();
      const response = await this.outside.fetch(INSTALLER_URL, {
        headers: { 'Accept-Encoding': 'identity' }, // uncompressed, so that Content-Length is the file's size
        signal: silence.signal,
      });
      if (!response.ok || !response.body) throw new Error(`HTTP ${response.status}`);

      // 0 means that the size is unknown: no progress is reported, and the check after the
      // pipeline then only requires that something has arrived.
      const total = Number(response.headers.get('Content-Length')) || 0;
      let received = 0;
      const count = async function* (blocks: AsyncIterable<Uint8Array>) {
        for await (const block of blocks) {
          // Each block restarts the countdown, so a slow download may take longer than the limit
          // as long as data keeps coming.
          timer.refresh();
          received += block.length;
          if (total) onProgress(Math.round((received * 100) / total));
          yield block;
        }
      };
      await pipeline(response.body, count, createWriteStream(draft), { signal: silence.signal });
      // A body can end early without an error from the pipeline. With 9 of 100 announced bytes,
      // this throws before the draft gets its final name.
      if (received === 0 || received < total) throw new Error(`Only ${received} of ${total} bytes received`);
      await whenFree(() => rename(draft, INSTALLER_FILE));
    } finally {
      clearTimeout(timer);
      // Removes what a failed download has left. After a successful rename the draft no longer
      // exists, which `force` tolerates.
      await rm(draft, { force: true });
    }
  }
}

async function removeOldInstaller(): Promise<void> {
  try {
    await rm(INSTALLER_FILE, { force: true });
  } catch (error) {
    loggerService.warn('Updater', `Could not delete old update file: ${messageOf(error)}`);
  }
}

const refuse = (error: string): Outcome => ({ success: false, error });

export const updaterService = new UpdaterService({
  fetch: globalThis.fetch,
  isTrusted: hasValidSignature,
  open: openPath,
  quit,
  longestSilenceMs: 60_000,
});
