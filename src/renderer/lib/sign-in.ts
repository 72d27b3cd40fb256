import { type Location, useLocation } from 'react-router';

import { isDesktop } from './desktop';

/** The path of the sign-in page. Browsers on the restaurant's network get a separate page, where staff enter a PIN. */
export const signInPath = (): string => (isDesktop() ? '/login' : '/pdvremoto/login');

/** The page to open after the sign-in: the one that the user had requested before, or the start page. */
export function useReturnPath(): string {
  const from = (useLocation().state as { from?: Pick<Location, 'pathname' | 'search'> } | null)?.from;
  if (!from || from.pathname === '/onboard') return '/';
  return from.pathname + from.search;
}
