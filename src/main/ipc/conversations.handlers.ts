/*
 * Passes the chat requests to the conversation service. Reading returns the service's result as it
 * is, while actions without a result go through `done`, which waits for them and then answers
 * `success: true`. Errors aren't caught here, so a message that can't be sent makes the request
 * fail.
 */
import { IpcChannel } from '@shared/types/ipc.types';

import { conversationService } from '../services/conversation.service';
import { done } from './attempt';
import { handle } from './register';

export function registerConversationsHandlers(): void {
  handle(IpcChannel.CONVERSATIONS_LIST, (_event, query) => conversationService.list(query), 'staff');
  handle(IpcChannel.CONVERSATIONS_COUNT_UNREAD, () => conversationService.countUnread(), 'staff');
  handle(IpcChannel.CONVERSATIONS_GET, (_event, id) => conversationService.get(id), 'staff');
  handle(IpcChannel.CONVERSATIONS_GET_MESSAGES, (_event, request) => conversationService.getMessages(request), 'staff');
  handle(
    IpcChannel.CONVERSATIONS_SEND_MESSAGE,
    (_event, message) => done(() => conversationService.sendMessage(message)),
    'staff',
  );
  handle(
    IpcChannel.CONVERSATIONS_SEND_MEDIA,
    (_event, media) => done(() => conversationService.sendMedia(media)),
    'staff',
  );
  handle(
    IpcChannel.CONVERSATIONS_MARK_AS_READ,
    (_event, id) => done(() => conversationService.markAsRead(id)),
    'staff',
  );
  // This request and the next are a pair: one hands the chat to a person, the other gives it back
  // to the bot.
  handle(
    IpcChannel.CONVERSATIONS_TRANSFER_TO_HUMAN,
    (_event, id) => done(() => conversationService.transferToHuman(id)),
    'staff',
  );
  handle(
    IpcChannel.CONVERSATIONS_RETURN_TO_BOT,
    (_event, id) => done(() => conversationService.returnToBot(id)),
    'staff',
  );
  handle(IpcChannel.CONVERSATIONS_RESOLVE, (_event, id) => done(() => conversationService.resolve(id)), 'staff');
  handle(IpcChannel.CONVERSATIONS_START, (_event, contact) => conversationService.start(contact), 'staff');
  // The service's result is added to `success: true`. Clearing is the one request here that isn't
  // marked 'staff'.
  handle(IpcChannel.CONVERSATIONS_CLEAR, async (_event, request) => ({
    success: true as const,
    ...(await conversationService.clear(request)),
  }));
}
