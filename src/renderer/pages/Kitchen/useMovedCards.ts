import { markAsMoved } from '@renderer/lib/stray-press';
import { type RefObject, useLayoutEffect, useRef } from 'react';

/**
 * Makes cards ignore presses for a moment after they moved or changed: the cook may have aimed at what was there
 * before.
 */
export function useMovedCards(grid: RefObject<HTMLElement | null>, cards: readonly string[]): void {
  const places = useRef<string[]>([]);
  const order = cards.join();

  useLayoutEffect(() => {
    const before = places.current;
    places.current = order ? order.split(',') : [];
    places.current.forEach((name, index) => {
      const card = grid.current?.children[index];
      if (index < before.length && before[index] !== name && card) markAsMoved(card as HTMLElement);
    });
  }, [grid, order]);
}
