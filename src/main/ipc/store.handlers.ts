import { IpcChannel } from '@shared/types/ipc.types';

import { savedSignIn } from '../services/auth/saved-sign-in';
import { loggerService } from '../services/logger.service';
import { store } from '../services/store.service';
import { messageOf } from '../utils/errors';
import { handle } from './register';

const SESSION_KEYS = ['token', 'user'];

/** The store holds the window's session: nobody on the network may read or replace it. */
export function registerStoreHandlers(): void {
  handle(IpcChannel.STORE_GET, (_window, key) => store.get(key), 'window');

  handle(
    IpcChannel.STORE_SET,
    (_window, key, value) => {
      store.set(key, value);
      return { success: true as const };
    },
    'window',
  );

  handle(
    IpcChannel.STORE_DELETE,
    (_window, key) => {
      store.delete(key);
      if (SESSION_KEYS.includes(key)) forgetSignIn();
      return { success: true as const };
    },
    'window',
  );
}

/** Whoever signs out must not be signed in again by the next start. */
function forgetSignIn(): void {
  try {
    savedSignIn.forget();
    loggerService.info('Auth', 'Login salvo removido pelo logout.');
  } catch (error) {
    loggerService.error('Auth', `Erro ao limpar credenciais salvas do SQLite no logout: ${messageOf(error)}`);
  }
}
