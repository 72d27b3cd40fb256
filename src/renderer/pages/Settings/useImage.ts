import { useEffect, useState } from 'react';

import { loadImage } from './table-cards';

/** Null until it is there, and when it can't be had. */
export function useImage(address: string): HTMLImageElement | null {
  const [loaded, setLoaded] = useState<{ address: string; image: HTMLImageElement | null }>();
  useEffect(() => {
    if (!address) return;
    let isLeft = false;
    void loadImage(address).then((image) => {
      if (!isLeft) setLoaded({ address, image });
    });
    return () => {
      isLeft = true;
    };
  }, [address]);
  return loaded?.address === address ? loaded.image : null;
}
