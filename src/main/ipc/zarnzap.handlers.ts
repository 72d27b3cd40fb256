/*
 * Connects the WhatsApp channels to `zarnZapService`. Calls that act on the connection, send a
 * message, save the token or fetch the QR code go through `attempt`, with a Portuguese text for
 * the failure. Only the session status is open to all staff; the other channels keep the default
 * access, `managers`.
 */
import { IpcChannel } from '@shared/types/ipc.types';

import { zarnZapService } from '../services/zarnzap.service';
import { attempt } from './attempt';
import { handle } from './register';

const MODULE = 'ZarnZap';

export function registerZarnZapHandlers(): void {
  handle(IpcChannel.ZARNZAP_START, () => attempt(MODULE, 'Erro ao iniciar o WhatsApp', () => zarnZapService.start()));
  handle(IpcChannel.ZARNZAP_STOP, () => attempt(MODULE, 'Erro ao desconectar', () => zarnZapService.stop()));
  handle(IpcChannel.ZARNZAP_STATUS, () => ({ running: zarnZapService.isRunning() }));
  handle(IpcChannel.ZARNZAP_SEND, (_event, { phone, content }) =>
    attempt(MODULE, 'Erro ao enviar mensagem', () => zarnZapService.sendMessage(phone, content)),
  );
  handle(IpcChannel.ZARNZAP_TEST, () => zarnZapService.test());
  // This calls `connect`, while ZARNZAP_START calls `start`. Both use the same error text, so the
  // text alone doesn't tell which of them failed.
  handle(IpcChannel.ZARNZAP_DOWNLOAD_AND_OPEN, () =>
    attempt(MODULE, 'Erro ao iniciar o WhatsApp', () => zarnZapService.connect()),
  );

  // The back end doesn't use the token. The screens need one, because without it they show that WhatsApp isn't running.
  handle(IpcChannel.ZARNZAP_GET_TOKEN, () => ({ success: true, token: 'native' }) as const);
  handle(IpcChannel.ZARNZAP_SAVE_TOKEN_AND_CONFIG, (_event, token) =>
    attempt(MODULE, 'Erro ao salvar token', () => zarnZapService.saveToken(token)),
  );
  // Status and unlinking time are read directly after each other, so they describe the same
  // moment.
  handle(
    IpcChannel.ZARNZAP_GET_SESSION_STATUS,
    () =>
      ({
        success: true,
        status: zarnZapService.getSessionStatus(),
        unlinkedAt: zarnZapService.getUnlinkedAt(),
      }) as const,
    'staff',
  );
  handle(IpcChannel.ZARNZAP_GET_QRCODE, () =>
    attempt(MODULE, 'Erro ao gerar o QR Code', () => zarnZapService.getQrCode()),
  );
}
