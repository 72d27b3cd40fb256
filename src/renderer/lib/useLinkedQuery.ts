import { useState } from 'react';
import { type Location, useLocation } from 'react-router';

/**
 * Hands over what a link asks of the page, when the page opens and whenever a link leads to it again:
 *
 *     useLinkedQuery((query) => setSearch(query.get('search') ?? ''));
 */
export function useLinkedQuery(follow: (query: URLSearchParams) => void): void {
  const location = useLocation();
  const [followed, setFollowed] = useState<Location>();
  // Not compared by its text: the same link works again after something else was chosen here.
  if (location === followed) return;
  setFollowed(location);
  follow(new URLSearchParams(location.search));
}
