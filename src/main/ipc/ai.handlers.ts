import { IpcChannel } from '@shared/types/ipc.types';

import { configurationService } from '../services/configuration.service';
import { attempt } from './attempt';
import { handle } from './register';

const NO_ATTENDANT = { success: false, error: 'O atendente virtual ainda não está disponível.' } as const;

export function registerAiHandlers(): void {
  handle(IpcChannel.AI_GET_CONFIG, () => configurationService.get(), 'staff');
  handle(IpcChannel.AI_UPDATE_CONFIG, (_event, changes) =>
    attempt('Config', 'Erro ao salvar configuração no banco', () => configurationService.update(changes)),
  );

  // There is no attendant yet, and so no session.
  handle(IpcChannel.AI_SESSION_GET, () => ({ cart: [], state: {} }));
  handle(IpcChannel.AI_SESSION_UPDATE, () => NO_ATTENDANT);
  handle(IpcChannel.AI_SESSION_CLEAR, () => NO_ATTENDANT);
}
