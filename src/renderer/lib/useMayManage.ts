import { useAuthStore } from '../stores/auth-store';
import { isDesktop } from './desktop';

/** They change how the restaurant works, or tell how it does. */
export const MANAGEMENT_PAGES = ['/menu', '/stock', '/financial', '/reports', '/settings'];

/**
 * Whether the back end lets whoever sits here change how the restaurant works. In the program's own window everybody
 * may; over the network only a manager, and others are shown none of what would be refused.
 */
export function useMayManage(): boolean {
  const role = useAuthStore((state) => state.user?.role);
  return isDesktop() || role === 'admin';
}
