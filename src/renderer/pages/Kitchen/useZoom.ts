import { useState } from 'react';

const KEY = 'kds_zoom';
export const SMALLEST_ZOOM = 0.8;
export const LARGEST_ZOOM = 1.5;

/** The size of the cards, as a factor. The browser remembers it. */
export function useZoom(): [zoom: number, setZoom: (zoom: number) => void] {
  const [zoom, setZoom] = useState(readZoom);
  return [
    zoom,
    (next) => {
      localStorage.setItem(KEY, String(next));
      setZoom(next);
    },
  ];
}

function readZoom(): number {
  const stored = Number(localStorage.getItem(KEY));
  return stored >= SMALLEST_ZOOM && stored <= LARGEST_ZOOM ? stored : 1;
}
