/*
 * Connects the network channels to two services: one starts, stops and reports on the server, the
 * other finds the local IP address and draws QR codes.
 */
import { IpcChannel } from '@shared/types/ipc.types';

import { networkService } from '../services/network.service';
import { waiterService } from '../services/waiter.service';
import { attempt } from './attempt';
import { handle } from './register';

const MODULE = 'Network';

export function registerNetworkHandlers(): void {
  handle(IpcChannel.NETWORK_GET_STATUS, () => waiterService.getStatus());
  handle(IpcChannel.NETWORK_START, () => attempt(MODULE, 'Falha ao iniciar servidor', () => waiterService.start()));
  // `'window'` refuses this request from other devices. Starting the server has no such limit.
  handle(
    IpcChannel.NETWORK_STOP,
    () => attempt(MODULE, 'Falha ao parar servidor', () => waiterService.stop()),
    'window',
  );
  handle(IpcChannel.NETWORK_GET_LOCAL_IP, () => networkService.getLocalIp());
  // The sender supplies the complete address to draw; nothing is added here.
  handle(IpcChannel.NETWORK_GENERATE_QR_CODE, (_event, { url }) => networkService.drawQrCode(url));
}
