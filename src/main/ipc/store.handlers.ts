import { IpcChannel } from '@shared/types/ipc.types';

import { windowStore } from '../services/auth/window-store';
import { done } from './attempt';
import { handle } from './register';

/**
 * Requests for the values that a window stores. Only for this computer's own windows, because their session token is
 * one of these values, and nobody on the network may read it.
 */
export function registerStoreHandlers(): void {
  handle(IpcChannel.STORE_GET, (_window, key) => windowStore.get(key), 'window');
  handle(IpcChannel.STORE_SET, (_window, key, value) => done(() => windowStore.set(key, value)), 'window');
  handle(IpcChannel.STORE_DELETE, (_window, key) => done(() => windowStore.delete(key)), 'window');
}
