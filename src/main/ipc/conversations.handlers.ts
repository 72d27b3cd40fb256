import { IpcChannel } from '@shared/types/ipc.types';

import { conversationService } from '../services/conversation.service';
import { attempt } from './attempt';
import { handle } from './register';

const MODULE = 'Conversations';

export function registerConversationsHandlers(): void {
  handle(IpcChannel.CONVERSATIONS_LIST, (_event, query) => conversationService.list(query), 'staff');
  handle(IpcChannel.CONVERSATIONS_COUNT_UNREAD, () => conversationService.countUnread(), 'staff');
  handle(IpcChannel.CONVERSATIONS_GET, (_event, id) => conversationService.get(id), 'staff');
  handle(IpcChannel.CONVERSATIONS_GET_MESSAGES, (_event, request) => conversationService.getMessages(request), 'staff');
  handle(
    IpcChannel.CONVERSATIONS_SEND_MESSAGE,
    (_event, message) => attempt(MODULE, 'Erro ao enviar mensagem', () => conversationService.sendMessage(message)),
    'staff',
  );
  handle(
    IpcChannel.CONVERSATIONS_SEND_MEDIA,
    (_event, media) => attempt(MODULE, 'Erro ao enviar arquivo', () => conversationService.sendMedia(media)),
    'staff',
  );
  handle(
    IpcChannel.CONVERSATIONS_MARK_AS_READ,
    (_event, id) => attempt(MODULE, 'Erro ao marcar como lida', () => conversationService.markAsRead(id)),
    'staff',
  );
  handle(
    IpcChannel.CONVERSATIONS_TRANSFER_TO_HUMAN,
    (_event, id) => attempt(MODULE, 'Erro ao assumir a conversa', () => conversationService.transferToHuman(id)),
    'staff',
  );
  handle(
    IpcChannel.CONVERSATIONS_RETURN_TO_BOT,
    (_event, id) => attempt(MODULE, 'Erro ao devolver a conversa', () => conversationService.returnToBot(id)),
    'staff',
  );
  handle(
    IpcChannel.CONVERSATIONS_RESOLVE,
    (_event, id) => attempt(MODULE, 'Erro ao finalizar a conversa', () => conversationService.resolve(id)),
    'staff',
  );
  handle(IpcChannel.CONVERSATIONS_START, (_event, contact) => conversationService.start(contact), 'staff');
  handle(IpcChannel.CONVERSATIONS_CLEAR, (_event, request) =>
    attempt(MODULE, 'Erro ao limpar as conversas', () => conversationService.clear(request)),
  );
}
