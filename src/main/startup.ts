import { runMigrations } from './db';
import { closeDatabase } from './db/connection';
import { readEssentials } from './db/preparation';
import { runSeed } from './db/seed';
import { registerIpcHandlers } from './ipc';
import { backupService } from './services/backup.service';
import { prepareRestoredData } from './services/backups/restored-data';
import { digitalMenuSyncService } from './services/digital-menu-sync.service';
import { errorReporterService } from './services/error-reporter.service';
import { ifoodService } from './services/ifood/ifood.service';
import { loggerService } from './services/logger.service';
import { ninefoodService } from './services/ninefood/ninefood.service';
import { startOutbox } from './services/orders/outbox';
import { printerService } from './services/printer.service';
import { startSyncWorker } from './services/sync/sync-worker';
import { waiterService } from './services/waiter.service';
import { zarnZapService } from './services/zarnzap.service';
import { addressToReclaim, publishAddress } from './shell/address';
import { startShellServer } from './shell/server';
import { quit } from './shell/system';
import { openMainWindow, openSplash } from './shell/windows';
import { isDamage, isStorageFailure, messageOf } from './utils/errors';

/** Starts the program. Only a database that can't be read or written stops the start. */
export async function start(): Promise<void> {
  // Errors from writing to a closed terminal are ignored. Reporting them would write to the terminal again, endlessly.
  for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {});
  process.on('uncaughtException', (error) => reportFailure('uncaughtException', 'Exceção não capturada', error));
  process.on('unhandledRejection', (reason) => reportFailure('unhandledRejection', 'Promessa rejeitada', reason));
  // Only `quit` may react to these signals: on Windows, the listeners of the library `atomically` would end the program
  // at once.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
    const others = process.listeners(signal);
    // Add this listener before the others are removed: a signal without any listener would end the program at once.
    process.on(signal, () => void quit());
    for (const other of others) process.off(signal, other);
  }

  openSplash();
  await prepareDatabase();
  await attemptStart('[Main] Erro ao conferir os dados restaurados:', prepareRestoredData);
  startHousekeeping();
  await createWindow();
  await startServices();
}

/** Reports an error that nothing has caught. The program goes on running, so that the restaurant can sell. */
function reportFailure(kind: 'uncaughtException' | 'unhandledRejection', action: string, reason: unknown): void {
  console.error(`[Main:${kind}]`, reason);
  const error = reason instanceof Error ? reason : undefined;
  void errorReporterService.report({
    errorName: error?.name ?? (kind === 'uncaughtException' ? 'MainUncaughtException' : 'MainUnhandledRejection'),
    errorMessage: messageOf(reason),
    stackTrace: error?.stack,
    screen: 'MainProcess',
    action: `${action} no processo principal`,
  });
}

async function prepareDatabase(): Promise<void> {
  console.log('[Main] Inicializando banco de dados...');
  try {
    await runMigrations();
    await runSeed();
    readEssentials();
    console.log('[Main] Banco de dados pronto.');
  } catch (error) {
    console.error('[Main] FALHA CRÍTICA na inicialização do banco:', error);
    if (!isDamage(error) && !isStorageFailure(error)) return;
    closeDatabase(); // so that staff can replace a damaged file with a backup
    throw error;
  }
}

function startHousekeeping(): void {
  void attemptStart('[Main] Erro na limpeza de logs:', () => loggerService.cleanOldLogs());
  void attemptStart('[Main] Erro na limpeza de backup:', () => backupService.cleanOldBackups());
  void attemptStart('[Main] Erro no agendamento de backup:', () => backupService.scheduleAutomaticBackup());
}

async function createWindow(): Promise<void> {
  await attemptStart('[Main] Erro ao criar a janela principal:', async () => {
    registerIpcHandlers();
    const shell = await startShellServer({
      ...addressToReclaim(),
      onActivate: () => void openMainWindow(shell),
    });
    publishAddress(shell);
    // Not awaited, so that the services start while the page loads.
    void openMainWindow(shell);
  });
}

async function startServices(): Promise<void> {
  console.log('[Main] Iniciando serviços de integração...');
  await attemptStart('[ZarnZap] Erro:', () => zarnZapService.start());
  await attemptStart('[Printer] Erro:', () => printerService.init());
  await attemptStart('[Waiter] Erro:', () => waiterService.start());
  // The outbox prints the kitchen's tickets, so it starts before the marketplaces, whose servers may answer slowly.
  await attemptStart('[Outbox] Erro ao iniciar:', () => startOutbox());
  await attemptStart('[IFood] Erro:', () => ifoodService.autoStart());
  await attemptStart('[99Food] Erro:', () => ninefoodService.autoStart());
  console.log('[Main] Iniciando sincronizador do Cardápio Digital...');
  await attemptStart('[Cardápio Digital] Erro ao iniciar:', () => digitalMenuSyncService.start());
  console.log('[Main] Iniciando Worker de Sincronização Unificada...');
  await attemptStart('[SyncWorker] Erro ao iniciar:', () => startSyncWorker());
  console.log('[Main] Todos os serviços secundários iniciados.');
}

async function attemptStart(failure: string, begin: () => unknown): Promise<void> {
  try {
    await begin();
  } catch (error) {
    console.error(failure, error);
  }
}
