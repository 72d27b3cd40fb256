/*
 * Lets this computer's own windows read, write and delete values by key in `windowStore`. All
 * three channels have `window` access, so other devices can't use them.
 */
import { IpcChannel } from '@shared/types/ipc.types';

import { windowStore } from '../services/auth/window-store';
import { done } from './attempt';
import { handle } from './register';

export function registerStoreHandlers(): void {
  handle(IpcChannel.STORE_GET, (_window, key) => windowStore.get(key), 'window');
  handle(IpcChannel.STORE_SET, (_window, key, value) => done(() => windowStore.set(key, value)), 'window');
  handle(IpcChannel.STORE_DELETE, (_window, key) => done(() => windowStore.delete(key)), 'window');
}
