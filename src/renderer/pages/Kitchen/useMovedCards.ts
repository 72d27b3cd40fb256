import { markAsMoved } from '@renderer/lib/stray-press';
import { type RefObject, useLayoutEffect, useRef } from 'react';

/**
 * A card that appears in the place of another one, or whose order gets a new status, ignores presses for a moment: the
 * cook may have aimed at the previous button. `cards` holds one text for each card, with the order's id and status.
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
