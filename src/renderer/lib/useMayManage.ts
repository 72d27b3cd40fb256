import { useAuthStore } from '../stores/auth-store';
import { isDesktop } from './desktop';

/**
 * Pages that change settings or prices, or show the restaurant's results. In a browser, only managers may open them.
 */
export const MANAGEMENT_PAGES = ['/menu', '/stock', '/financial', '/reports', '/settings'];

/**
 * True if this user may open `MANAGEMENT_PAGES`: everybody in the program's own window, but only managers in a browser.
 */
export function useMayManage(): boolean {
  const role = useAuthStore((state) => state.user?.role);
  return isDesktop() || role === 'admin';
}
