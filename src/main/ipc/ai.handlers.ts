/*
 * Connects the requests about the AI assistant to the services that hold its configuration, its
 * chat sessions and the photos of the menu. Actions wrapped in `attempt` answer an error with
 * `success: false`, while errors elsewhere are thrown to the caller. Requests marked 'staff' are
 * the ones needed while handling a chat.
 */
import type { ConfigurationChanges } from '@shared/channels/ai';
import { IpcChannel } from '@shared/types/ipc.types';

import { aiService } from '../services/ai/ai.service';
import { changeSession, getSession } from '../services/ai/session';
import { configurationService } from '../services/configuration.service';
import { conversationService } from '../services/conversation.service';
import { addMenuPhotos, deleteMenuPhoto, sendMenu } from '../services/whatsapp/menu-photos';
import { attempt, done } from './attempt';
import { handle } from './register';

const MODULE = 'AI';
/**
 * Two channels share this function, so updating and saving both apply the given changes in the
 * same way.
 */
const updateConfiguration = (_event: unknown, changes: ConfigurationChanges) =>
  attempt('Config', 'Erro ao salvar configuração no banco', () => configurationService.update(changes));

export function registerAiHandlers(): void {
  handle(IpcChannel.AI_GET_CONFIG, () => configurationService.get(), 'staff');
  handle(IpcChannel.AI_UPDATE_CONFIG, updateConfiguration);
  handle(IpcChannel.AI_SAVE_CONFIG, updateConfiguration);

  handle(IpcChannel.AI_SESSION_GET, (_event, conversationId) => getSession(conversationId), 'staff');
  // `conversationId` is split off first, so that it selects the session and isn't part of the
  // change.
  handle(
    IpcChannel.AI_SESSION_UPDATE,
    (_event, { conversationId, ...change }) => done(() => changeSession(conversationId, change)),
    'staff',
  );
  handle(
    IpcChannel.AI_SESSION_CLEAR,
    (_event, conversationId) => done(() => conversationService.clearSession(conversationId)),
    'staff',
  );

  // The photos are chosen in the calling window, so the request makes sense only from one.
  handle(
    IpcChannel.AI_UPLOAD_MENU_IMAGES,
    ({ window }) => attempt(MODULE, 'Erro ao fazer upload de imagens do cardápio', () => addMenuPhotos(window)),
    'window',
  );
  handle(IpcChannel.AI_DELETE_MENU_IMAGE, (_event, path) =>
    attempt(MODULE, 'Erro ao excluir imagem do cardápio', () => deleteMenuPhoto(path)),
  );
  handle(
    IpcChannel.AI_SEND_MENU,
    (_event, { conversationId }) => attempt(MODULE, 'Erro ao enviar cardápio', () => sendMenu(conversationId)),
    'staff',
  );

  handle(IpcChannel.AI_SIMULATE, (_event, chat) => aiService.simulate(chat));
}
