import { IpcChannel } from '@shared/types/ipc.types';

import { zarnZapService } from '../services/zarnzap.service';
import { attempt } from './attempt';
import { handle } from './register';

/** WhatsApp can't be reached yet: no code to scan ever comes. */
export function registerZarnZapHandlers(): void {
  handle(IpcChannel.ZARNZAP_GET_TOKEN, () => ({ success: true, token: 'native' }) as const);
  handle(IpcChannel.ZARNZAP_GET_SESSION_STATUS, () => ({ success: true, status: 'DISCONNECTED' }) as const, 'staff');
  handle(IpcChannel.ZARNZAP_GET_QRCODE, () => ({ success: true }) as const);
  handle(IpcChannel.ZARNZAP_SAVE_TOKEN_AND_CONFIG, (_event, token) =>
    attempt('ZarnZap', 'Erro ao salvar token', () => zarnZapService.saveToken(token)),
  );
  handle(IpcChannel.ZARNZAP_DOWNLOAD_AND_OPEN, () =>
    attempt('ZarnZap', 'Erro ao iniciar o WhatsApp', () => zarnZapService.start()),
  );
}
