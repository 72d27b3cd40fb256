import { loggerService } from '../logger.service';
import { store } from '../store.service';
import { savedSignIn } from './saved-sign-in';

const SESSION_KEYS = ['token', 'user'];

/** What the window keeps between two starts. */
export const windowStore = {
  get: (key: string): unknown => store.get(key),
  set: (key: string, value: unknown): void => store.set(key, value),

  /** The window signs out by deleting its session. Whoever did must not be signed in again by the next start. */
  delete(key: string): void {
    store.delete(key);
    if (!SESSION_KEYS.includes(key)) return;
    try {
      savedSignIn.forget();
      loggerService.info('Auth', 'Login salvo removido pelo logout.');
    } catch (error) {
      loggerService.error('Auth', 'Erro ao limpar credenciais salvas do SQLite no logout', error);
    }
  },
};
