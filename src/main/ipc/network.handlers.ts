import { IpcChannel } from '@shared/types/ipc.types';
import QRCode from 'qrcode';

import { loggerService } from '../services/logger.service';
import { networkService } from '../services/network.service';
import { waiterService } from '../services/waiter.service';
import { attempt } from './attempt';
import { handle } from './register';

export function registerNetworkHandlers(): void {
  handle(IpcChannel.NETWORK_GET_STATUS, () => {
    const port = waiterService.getPort();
    return {
      ip: networkService.getLocalIp(),
      port,
      running: waiterService.isRunning(),
      urls: networkService.getServerUrls(port),
      cert: null,
    };
  });
  handle(IpcChannel.NETWORK_START, () =>
    attempt('NetworkHandlers', 'Falha ao iniciar servidor', () => waiterService.start()),
  );
  handle(
    IpcChannel.NETWORK_STOP,
    () => attempt('NetworkHandlers', 'Falha ao parar servidor', () => waiterService.stop()),
    'window',
  );
  handle(IpcChannel.NETWORK_GET_LOCAL_IP, () => networkService.getLocalIp());

  handle(IpcChannel.NETWORK_GENERATE_QR_CODE, async (_event, { url }) => {
    try {
      return await QRCode.toDataURL(url, { width: 300, margin: 2, color: { dark: '#000000', light: '#ffffff' } });
    } catch (error) {
      loggerService.error('NetworkHandlers', 'Erro ao gerar QR Code', error);
      throw error;
    }
  });
}
