/**
 * Where a browser keeps its session. The waiters' app and the remote counter come from one address, so whoever signs in
 * to one is known to the other.
 */
const TOKEN_KEY = 'zarnfood_token';
const USER_KEY = 'zarnfood_user';

export const browserSession = {
  token: (): string | null => localStorage.getItem(TOKEN_KEY),
  /** JSON text. */
  user: (): string | null => localStorage.getItem(USER_KEY),

  keep(user: object, token: string): void {
    localStorage.setItem(TOKEN_KEY, token);
    localStorage.setItem(USER_KEY, JSON.stringify(user));
  },

  /** The token is worth nothing any more; whose it was may still be shown. */
  expire: (): void => localStorage.removeItem(TOKEN_KEY),

  forget(): void {
    localStorage.removeItem(TOKEN_KEY);
    localStorage.removeItem(USER_KEY);
  },
};
