import { IpcChannel } from '@shared/types/ipc.types';

import { readSetting, writeSetting } from '../db/settings';
import { networkService } from '../services/network.service';
import { teamService } from '../services/team.service';
import { waiterService } from '../services/waiter.service';
import { attempt } from './attempt';
import { handle } from './register';

const MODULE = 'ZarnComanda';

export function registerComandaHandlers(): void {
  handle(IpcChannel.COMANDA_START, () =>
    attempt(MODULE, 'Failed to start Comanda', async () => {
      if (waiterService.isRunning()) return;
      await waiterService.start();
      writeSetting('comanda_active', 'true');
    }),
  );
  handle(
    IpcChannel.COMANDA_STOP,
    () =>
      attempt(MODULE, 'Failed to stop Comanda', async () => {
        if (!waiterService.isRunning()) return;
        await waiterService.stop();
        writeSetting('comanda_active', 'false');
      }),
    // Whoever asks over the network would wait for an answer that can't come any more.
    'window',
  );
  handle(IpcChannel.COMANDA_GET_CONFIG, () => {
    const port = waiterService.getPort();
    return {
      active: waiterService.isRunning() || readSetting('comanda_active') === 'true',
      port,
      ip: networkService.getLocalIp(),
      url: networkService.getServerUrls(port).comanda,
      caPath: '',
    };
  });

  handle(IpcChannel.COMANDA_LIST_WAITERS, () => teamService.list());
  handle(IpcChannel.COMANDA_ADD_WAITER, (_window, member) =>
    attempt(MODULE, 'Erro ao adicionar membro da equipe', () => teamService.add(member)),
  );
  handle(IpcChannel.COMANDA_UPDATE_WAITER, (_window, change) =>
    attempt(MODULE, 'Erro ao alterar membro da equipe', () => teamService.change(change)),
  );
  handle(IpcChannel.COMANDA_REMOVE_WAITER, (_window, id) =>
    attempt(MODULE, 'Erro ao remover membro da equipe', () => teamService.remove(id)),
  );
}
