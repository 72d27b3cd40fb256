import { useEffect, useState } from 'react';

import { loadImage } from './table-cards';

/** Loads the image at a URL. Null until it is loaded, and also if that fails. */
export function useImage(address: string): HTMLImageElement | null {
  const [loaded, setLoaded] = useState<{ address: string; image: HTMLImageElement | null }>();
  useEffect(() => {
    if (!address) return;
    let isCancelled = false;
    void loadImage(address).then((image) => {
      if (!isCancelled) setLoaded({ address, image });
    });
    return () => {
      isCancelled = true;
    };
  }, [address]);
  return loaded?.address === address ? loaded.image : null;
}
