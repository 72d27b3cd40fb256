import { markAsMoved } from '@renderer/lib/stray-press';
import { type RefObject, useLayoutEffect, useRef } from 'react';

/**
 * Makes a card ignore presses for a moment after it took another card's place or its order got a new status, because
 * the cook may have aimed at the previous button. Each text in `cards` contains an order's id and status.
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
