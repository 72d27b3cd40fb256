import { Refusal } from '@main/utils/errors';
import { IpcChannel } from '@shared/types/ipc.types';

import { handle } from './register';

const NOT_CONNECTED = 'O WhatsApp não está conectado.';
const REFUSED = { success: false, error: NOT_CONNECTED } as const;

/** Without WhatsApp nobody writes to the restaurant. */
export function registerConversationsHandlers(): void {
  handle(IpcChannel.CONVERSATIONS_LIST, () => [], 'staff');
  handle(IpcChannel.CONVERSATIONS_GET_MESSAGES, () => [], 'staff');
  handle(IpcChannel.CONVERSATIONS_SEND_MESSAGE, () => REFUSED, 'staff');
  handle(IpcChannel.CONVERSATIONS_SEND_MEDIA, () => REFUSED, 'staff');
  handle(IpcChannel.CONVERSATIONS_MARK_AS_READ, () => REFUSED, 'staff');
  handle(IpcChannel.CONVERSATIONS_TRANSFER_TO_HUMAN, () => REFUSED, 'staff');
  handle(IpcChannel.CONVERSATIONS_RETURN_TO_BOT, () => REFUSED, 'staff');
  handle(IpcChannel.CONVERSATIONS_RESOLVE, () => REFUSED, 'staff');
  handle(
    IpcChannel.CONVERSATIONS_START,
    () => {
      throw new Refusal(NOT_CONNECTED);
    },
    'staff',
  );
  handle(IpcChannel.CONVERSATIONS_CLEAR, () => REFUSED);
}
