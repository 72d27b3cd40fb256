import { IpcChannel } from '@shared/types/ipc.types';

import { configurationService } from '../services/configuration.service';
import { attempt } from './attempt';
import { handle } from './register';

export function registerAiHandlers(): void {
  handle(IpcChannel.AI_GET_CONFIG, () => configurationService.get());
  handle(IpcChannel.AI_UPDATE_CONFIG, (_event, changes) =>
    attempt('Config', 'Erro ao salvar configuração no banco', () => configurationService.update(changes)),
  );
}
