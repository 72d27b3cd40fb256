import { markAsMoved } from '@renderer/lib/stray-press';
import { type RefObject, useLayoutEffect, useRef } from 'react';

/** Cards that moved or changed ignore presses for a moment, because the cook may have aimed at the previous button. */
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
