import { loggerService } from '../logger.service';
import { store } from '../store.service';
import { savedSignIn } from './saved-sign-in';

const SESSION_KEYS = ['token', 'user'];

/**
 * Values that the window on this computer keeps when the program is restarted, such as the signed-in user's session.
 */
export const windowStore = {
  get: (key: string): unknown => store.get(key),
  set: (key: string, value: unknown): void => store.set(key, value),

  delete(key: string): void {
    store.delete(key);
    if (!SESSION_KEYS.includes(key)) return;
    // Staff are signing out. The saved credentials would sign them in again at the next start.
    try {
      savedSignIn.forget();
      loggerService.info('Auth', 'Login salvo removido pelo logout.');
    } catch (error) {
      loggerService.error('Auth', 'Erro ao limpar credenciais salvas do SQLite no logout', error);
    }
  },
};
