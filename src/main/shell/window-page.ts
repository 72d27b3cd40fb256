/** What the shell places in the pages of its own windows, for `prepareWindowPage` to call. */
declare function zarnfoodOpenOutside(url: string): void;
declare function zarnfoodKeepBounds(bounds: { x: number; y: number; width: number; height: number }): void;

/**
 * Runs in each page of the program's own windows. The partner portal keeps its sign-in in the user's own browser, so
 * links to it go there; every other link may open a window here.
 */
export function prepareWindowPage(): void {
  const belongsOutside = (url: string): boolean => {
    const { hostname } = new URL(url, location.href);
    return hostname === 'ifood.com.br' || hostname.endsWith('.ifood.com.br');
  };

  const openHere = window.open.bind(window);
  window.open = (url, ...rest) => {
    if (!url || !belongsOutside(String(url))) return openHere(url, ...rest);
    zarnfoodOpenOutside(String(url));
    return null;
  };
  addEventListener(
    'click',
    (event) => {
      const link = event.target instanceof Element && event.target.closest<HTMLAnchorElement>('a[target="_blank"]');
      if (!link || !belongsOutside(link.href)) return;
      event.preventDefault();
      zarnfoodOpenOutside(link.href);
    },
    true,
  );

  // Once the window is closed there is nobody left to ask.
  addEventListener('beforeunload', () =>
    zarnfoodKeepBounds({ x: screenX, y: screenY, width: outerWidth, height: outerHeight }),
  );
}
