import { useSyncExternalStore } from 'react';

const LOGIN = '/comanda/login';
export const DASHBOARD = '/comanda/dashboard';
export const tablePath = (number: number) => `/comanda/table/${number}`;
export const menuPath = (number: number) => `${tablePath(number)}/menu`;
/** A page of its own for the phone's back key: it leads to the menu, not away from what was chosen. */
export const cartPath = (number: number) => `${menuPath(number)}#sacola`;

export type Place =
  | { page: 'login' }
  | { page: 'dashboard' }
  | { page: 'table'; tableNumber: number }
  | { page: 'menu'; tableNumber: number; isCartOpen: boolean };

/** Every other address leads to the sign-in, and that to the tables. */
export function placeAt(path: string): Place {
  if (path === DASHBOARD) return { page: 'dashboard' };
  const [, table, menu, cart] = /^\/comanda\/table\/(\d+)(\/menu(#sacola)?)?$/.exec(path) ?? [];
  if (!table) return { page: 'login' };
  const tableNumber = Number(table);
  return menu ? { page: 'menu', tableNumber, isCartOpen: Boolean(cart) } : { page: 'table', tableNumber };
}

interface Entry {
  /** The pages that the back key leads through. */
  trail: string[];
  /** What was asked for before the sign-in came in between. */
  wanted?: string;
  /** On a table's menu: the open orders of the guests who order, as the waiter saw them. */
  bill?: number[];
}

const listeners = new Set<() => void>();
window.addEventListener('popstate', tell);

function tell() {
  for (const listener of listeners) listener();
}

function subscribe(listener: () => void) {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export const currentPath = () => location.pathname + location.hash;
export const usePath = (): string => useSyncExternalStore(subscribe, currentPath);

const entry = (): Entry => (history.state as Entry | null) ?? { trail: [] };

export const billShown = (): number[] | undefined => entry().bill;

export function go(path: string, bill?: number[]): void {
  history.pushState({ trail: [...entry().trail, currentPath()], bill } satisfies Entry, '', path);
  tell();
}

/** Steps back to a page where there is a way back to it: pages that are done with don't pile up behind the back key. */
export function returnTo(path: string): void {
  const { trail } = entry();
  const place = trail.lastIndexOf(path);
  if (place !== -1) return history.go(place - trail.length);
  replace(path, { trail });
}

export function askForPin(): void {
  if (placeAt(currentPath()).page !== 'login') replace(LOGIN, { ...entry(), wanted: currentPath() });
}

/** Signed out: whoever comes next begins with the tables. */
export const leave = (): void => replace(LOGIN, { trail: [] });

/** To the page that was asked for, or the tables. */
export function enter(): void {
  const { wanted = DASHBOARD, ...kept } = entry();
  replace(wanted, kept);
}

function replace(path: string, state: Entry): void {
  history.replaceState(state, '', path);
  tell();
}
