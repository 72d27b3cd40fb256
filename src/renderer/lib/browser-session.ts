/**
 * The waiters' app (/comanda/) and the remote point of sale (/pdvremoto/) share these `localStorage` keys, so that
 * users needn't sign in twice.
 */
const TOKEN_KEY = 'zarnfood_token';
const USER_KEY = 'zarnfood_user';

export const browserSession = {
  token: (): string | null => localStorage.getItem(TOKEN_KEY),
  user: (): string | null => localStorage.getItem(USER_KEY),

  keep(user: object, token: string): void {
    localStorage.setItem(TOKEN_KEY, token);
    localStorage.setItem(USER_KEY, JSON.stringify(user));
  },

  /** Removes the expired token, but keeps the user, so that the waiters' app still knows who was signed in. */
  expire: (): void => localStorage.removeItem(TOKEN_KEY),

  forget(): void {
    localStorage.removeItem(TOKEN_KEY);
    localStorage.removeItem(USER_KEY);
  },
};
