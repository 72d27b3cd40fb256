import { IpcChannel } from '@shared/types/ipc.types';

import { handle } from './register';

const NOT_CONNECTED = 'O WhatsApp não está conectado.';
const REFUSED = { success: false, error: NOT_CONNECTED } as const;

/** Without WhatsApp nobody writes to the restaurant. */
export function registerConversationsHandlers(): void {
  handle(IpcChannel.CONVERSATIONS_LIST, () => []);
  handle(IpcChannel.CONVERSATIONS_GET_MESSAGES, () => []);
  handle(IpcChannel.CONVERSATIONS_SEND_MESSAGE, () => REFUSED);
  handle(IpcChannel.CONVERSATIONS_SEND_MEDIA, () => REFUSED);
  handle(IpcChannel.CONVERSATIONS_MARK_AS_READ, () => REFUSED);
  handle(IpcChannel.CONVERSATIONS_TRANSFER_TO_HUMAN, () => REFUSED);
  handle(IpcChannel.CONVERSATIONS_RETURN_TO_BOT, () => REFUSED);
  handle(IpcChannel.CONVERSATIONS_RESOLVE, () => REFUSED);
  handle(IpcChannel.CONVERSATIONS_START, () => {
    throw new Error(NOT_CONNECTED);
  });
  handle(IpcChannel.CONVERSATIONS_CLEAR, () => REFUSED);
}
