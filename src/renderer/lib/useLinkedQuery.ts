import { useState } from 'react';
import { type Location, useLocation } from 'react-router';

/**
 * Calls `follow` with the URL's query when the page opens, and again when staff click a link to the page they are
 * already on.
 */
export function useLinkedQuery(follow: (query: URLSearchParams) => void): void {
  const location = useLocation();
  const [followed, setFollowed] = useState<Location>();
  // Compare the location objects, not the URLs: clicking the same link again must call `follow` again.
  if (location === followed) return;
  setFollowed(location);
  follow(new URLSearchParams(location.search));
}
