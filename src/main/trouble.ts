/*
 * Turns a failed start into a page that staff can act on. The error is first classified into a
 * title, a text and perhaps a remedy, and a local server then shows the result in the main window.
 * Both buttons post back to that server and lead to a relaunch, the remedy only after it has
 * succeeded.
 */
import { existsSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { userDataFolder } from './config/paths';
import { addressToReclaim, publishAddress } from './shell/address';
import { startLocalServer } from './shell/local-server';
import { relaunchSoon } from './shell/system';
import { reopeningPage, type Trouble, troublePage } from './shell/trouble-page';
import { openMainWindow, openSplash } from './shell/windows';
import { codeOf, isDamage, isStorageFailure, messageOf, textFor } from './utils/errors';

/** Shows in the window why the program can't start, with buttons to try again or to restore a backup. */
export async function explainTrouble(error: unknown): Promise<void> {
  console.error('[Main] O ZarnFood não pôde abrir:', error);
  openSplash(); // diagnose() may take a while, as it looks for an undamaged backup
  // If the diagnosis itself fails, for example in the write test or the backup search, the page
  // describes that failure instead of `error`.
  const trouble = await diagnose(error).catch(describe);
  console.error(`${trouble.title}: ${trouble.text}`);

  const { app, ...server } = await startLocalServer({
    ...addressToReclaim(),
    onActivate: () => void openMainWindow(server),
  });
  let isReopening = false;
  const reopen = () => {
    isReopening = true;
    relaunchSoon();
    return reopeningPage();
  };
  // The status 503 matters: `reopeningPage` leaves only when an answer is ok. With 200, its check
  // each second would already succeed against this old process and reload the page before the
  // restart.
  app.get('/', (c) => (isReopening ? c.html(reopeningPage(), 503) : c.html(troublePage(trouble))));
  app.post('/retry', (c) => c.html(reopen()));
  app.post('/remedy', async (c) => {
    try {
      await trouble.remedy?.apply();
      return c.html(reopen());
    } catch (failure) {
      // `reopen` wasn't reached, so `isReopening` is still false and the same page returns with
      // both buttons, now showing why the remedy failed.
      console.error('[Main] O problema continua:', failure);
      return c.html(troublePage(trouble, textFor(failure)));
    }
  });
  publishAddress(server);
  await openMainWindow(server);
}

async function diagnose(error: unknown): Promise<Trouble> {
  // Throws if the disk is full. Staff then see that problem instead of `error`.
  tryToWrite();
  return isDamage(error) ? offerBackup() : describe(error);
}

/** Throws if files can't be written to the data folder, for example because the disk is full. */
function tryToWrite(): void {
  // Real data is written, 256 KiB, because creating an empty file can succeed even on a full disk.
  const file = join(userDataFolder, 'espaço.tmp');
  try {
    writeFileSync(file, Buffer.alloc(256 * 1024));
  } finally {
    // Also removes a partly written file. With `force`, a file that was never created causes no
    // second error that would hide the first.
    rmSync(file, { force: true });
  }
}

async function offerBackup(): Promise<Trouble> {
  const title = 'Os dados do restaurante estão danificados';
  const { findWholeBackup, replaceDamagedDatabase } = await import('./services/backups/rescue');
  const backup = await findWholeBackup();
  if (!backup) {
    // Without `remedy`, the page offers only the button to try again.
    return {
      title,
      text: `O ZarnFood não consegue ler o banco de dados, e não há um backup em bom estado. Chame o suporte antes de mexer nos arquivos da pasta ${userDataFolder}.`,
    };
  }
  const date = new Date(backup.date).toLocaleString('pt-BR', { dateStyle: 'full', timeStyle: 'short' });
  return {
    title,
    text: `O último backup em bom estado é de ${date}. O que foi registrado depois disso não estará nele. O arquivo danificado fica guardado para o suporte.`,
    remedy: { label: 'Restaurar este backup', apply: replaceDamagedDatabase },
  };
}

function describe(error: unknown): Trouble {
  // Checked before the general storage failure, so that a full disk gets its own advice on freeing
  // space.
  if (/^(SQLITE_FULL|ENOSPC|EDQUOT)$/.test(codeOf(error))) {
    return {
      title: 'O disco está cheio',
      text: `Não há espaço para o ZarnFood trabalhar na pasta ${userDataFolder}. Esvazie a lixeira ou apague arquivos de que não precisa, e tente de novo.`,
    };
  }
  // A missing data folder leads here whatever the error was, for example when its drive is
  // unplugged.
  if (isStorageFailure(error) || !existsSync(userDataFolder)) {
    return {
      title: 'A pasta de dados não está acessível',
      text: `O ZarnFood não consegue ler e gravar na pasta ${userDataFolder}. Confira se o disco está ligado, se este usuário do computador pode usar a pasta e se nenhum outro programa está com os arquivos abertos.`,
      detail: messageOf(error),
    };
  }
  return {
    title: 'O ZarnFood não pôde abrir',
    text: 'Tente de novo. Se continuar, reinicie o computador; se ainda assim não abrir, chame o suporte.',
    detail: messageOf(error),
  };
}
