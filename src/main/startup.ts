import { runMigrations } from './db';
import { runSeed } from './db/seed';
import { registerIpcHandlers } from './ipc';
import { digitalMenuSyncService } from './services/digital-menu-sync.service';
import { ifoodService } from './services/ifood/ifood.service';
import { ninefoodService } from './services/ninefood/ninefood.service';
import { printerService } from './services/printer.service';
import { startSyncWorker } from './services/sync/sync-worker';
import { waiterService } from './services/waiter.service';
import { zarnZapService } from './services/zarnzap.service';
import { publishAddress, readLastAddress } from './shell/instance';
import { startShellServer } from './shell/server';

export async function start(): Promise<void> {
  await prepareDatabase();
  registerIpcHandlers();
  const shell = await startShellServer({ preferredPort: readLastAddress()?.port, onActivate: () => {} });
  publishAddress(shell);
  process.stdout.write(`Janela: ${shell.url}\n`);
  await startServices();
}

async function prepareDatabase(): Promise<void> {
  console.log('[Main] Inicializando banco de dados...');
  try {
    await runMigrations();
    await runSeed();
    console.log('[Main] Banco de dados pronto.');
  } catch (error) {
    console.error('[Main] FALHA CRÍTICA na inicialização do banco:', error);
  }
}

/** One after another: they share the database, and one that can't start doesn't keep the next from it. */
async function startServices(): Promise<void> {
  console.log('[Main] Iniciando serviços de integração...');
  await startService('[ZarnZap] Erro:', () => zarnZapService.start());
  await startService('[Printer] Erro:', () => printerService.init());
  await startService('[Waiter] Erro:', () => waiterService.start());
  await startService('[IFood] Erro:', () => ifoodService.autoStart());
  await startService('[99Food] Erro:', () => ninefoodService.autoStart());
  console.log('[Main] Iniciando sincronizador do Cardápio Digital...');
  await startService('[Cardápio Digital] Erro ao iniciar:', () => digitalMenuSyncService.start());
  console.log('[Main] Iniciando Worker de Sincronização Unificada...');
  await startService('[SyncWorker] Erro ao iniciar:', () => startSyncWorker());
  console.log('[Main] Todos os serviços secundários iniciados.');
}

async function startService(failure: string, begin: () => unknown): Promise<void> {
  try {
    await begin();
  } catch (error) {
    console.error(failure, error);
  }
}
