import { useAuthStore } from '../stores/auth-store';
import { isDesktop } from './desktop';

/**
 * Pages that only managers may open in a browser: they change settings and prices, or show the restaurant's results.
 */
export const MANAGEMENT_PAGES = ['/menu', '/stock', '/financial', '/reports', '/settings'];

/** In the program's own window, all users may open `MANAGEMENT_PAGES`. In a browser, only managers may. */
export function useMayManage(): boolean {
  const role = useAuthStore((state) => state.user?.role);
  return isDesktop() || role === 'admin';
}
