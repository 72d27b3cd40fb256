import { type Location, useLocation } from 'react-router';

import { isDesktop } from './desktop';

/** Staff sign in with their PIN where the program isn't at hand: a browser can't use the e-mail sign-in. */
export const signInPath = (): string => (isDesktop() ? '/login' : '/pdvremoto/login');

/** Where a sign-in page goes when it has done its work: the page that was asked for. */
export function useReturnPath(): string {
  const from = (useLocation().state as { from?: Pick<Location, 'pathname' | 'search'> } | null)?.from;
  if (!from || from.pathname === '/onboard') return '/';
  return from.pathname + from.search;
}
