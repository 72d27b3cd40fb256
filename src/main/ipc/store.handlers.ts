import { IpcChannel } from '@shared/types/ipc.types';

import { windowStore } from '../services/auth/window-store';
import { handle } from './register';

const DONE = { success: true } as const;

/** The store holds the window's session: nobody on the network may read or replace it. */
export function registerStoreHandlers(): void {
  handle(IpcChannel.STORE_GET, (_window, key) => windowStore.get(key), 'window');
  handle(
    IpcChannel.STORE_SET,
    (_window, key, value) => {
      windowStore.set(key, value);
      return DONE;
    },
    'window',
  );
  handle(
    IpcChannel.STORE_DELETE,
    (_window, key) => {
      windowStore.delete(key);
      return DONE;
    },
    'window',
  );
}
