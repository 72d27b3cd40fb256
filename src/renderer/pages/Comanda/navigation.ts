import { useSyncExternalStore } from 'react';

const LOGIN = '/comanda/login';
export const DASHBOARD = '/comanda/dashboard';
export const tablePath = (number: number) => `/comanda/table/${number}`;
export const menuPath = (number: number) => `${tablePath(number)}/menu`;
/** The cart has its own address, so that the phone's back key leads from the cart to the menu. */
export const cartPath = (number: number) => `${menuPath(number)}#sacola`;

export type Place =
  | { page: 'login' }
  | { page: 'dashboard' }
  | { page: 'table'; tableNumber: number }
  | { page: 'menu'; tableNumber: number; isCartOpen: boolean };

/** The page that an address stands for. Unknown addresses open the sign-in page. */
export function placeAt(path: string): Place {
  if (path === DASHBOARD) return { page: 'dashboard' };
  const [, table, menu, cart] = /^\/comanda\/table\/(\d+)(\/menu(#sacola)?)?$/.exec(path) ?? [];
  if (!table) return { page: 'login' };
  const tableNumber = Number(table);
  return menu ? { page: 'menu', tableNumber, isCartOpen: Boolean(cart) } : { page: 'table', tableNumber };
}

/** What the browser's history stores with each page. */
interface Entry {
  /** The paths of the earlier pages. The phone's back key opens the last one first. */
  trail: string[];
  /** Only stored with the sign-in page: the path of the page that opens when the waiter has signed in. */
  wanted?: string;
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

export const openOrdersShown = (): number[] | undefined => entry().bill;

export function go(path: string, openOrderIds?: number[]): void {
  history.pushState({ trail: [...entry().trail, currentPath()], bill: openOrderIds } satisfies Entry, '', path);
  tell();
}

/** Goes back to the page `path`, or replaces the current page if `path` isn't in the browser's history. */
export function returnTo(path: string): void {
  const { trail } = entry();
  const place = trail.lastIndexOf(path);
  if (place !== -1) return history.go(place - trail.length);
  replace(path, { trail });
}

export function askForPin(): void {
  if (placeAt(currentPath()).page !== 'login') replace(LOGIN, { ...entry(), wanted: currentPath() });
}

/** Opens the sign-in page after signing out. No `wanted` page is stored, so the next waiter begins with the tables. */
export const leave = (): void => replace(LOGIN, { trail: [] });

/** Called after the sign-in. Opens the page that the waiter wanted before, or else the list of tables. */
export function enter(): void {
  const { wanted = DASHBOARD, ...kept } = entry();
  replace(wanted, kept);
}

function replace(path: string, state: Entry): void {
  history.replaceState(state, '', path);
  tell();
}
