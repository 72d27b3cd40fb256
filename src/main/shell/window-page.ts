// Functions that windows.ts adds to the pages of the program's own windows.
declare function zarnfoodOpenOutside(url: string): void;
declare function zarnfoodKeepBounds(bounds: { x: number; y: number; width: number; height: number }): void;

export function prepareWindowPage(): void {
  // Links to iFood's website open in the user's usual browser, where the user may be signed in.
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

  // The window's position is sent just before it closes, as it can't be read afterwards.
  addEventListener('beforeunload', () =>
    zarnfoodKeepBounds({ x: screenX, y: screenY, width: outerWidth, height: outerHeight }),
  );
}
