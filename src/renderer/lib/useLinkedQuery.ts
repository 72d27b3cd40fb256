import { useState } from 'react';
import { type Location, useLocation } from 'react-router';

/**
 * Calls `follow` with the query of the page's URL when the page opens, and each time a link leads to the page again:
 *
 *     useLinkedQuery((query) => setSearch(query.get('search') ?? ''));
 */
export function useLinkedQuery(follow: (query: URLSearchParams) => void): void {
  const location = useLocation();
  const [followed, setFollowed] = useState<Location>();
  // Compare the location objects, not the URLs: clicking the same link again must call `follow` again.
  if (location === followed) return;
  setFollowed(location);
  follow(new URLSearchParams(location.search));
}
