import { markAsMoved } from '@renderer/components/Orders/misplaced-press';
import { type RefObject, useLayoutEffect, useRef } from 'react';

/** Notes which cards took the place of another one. */
export function useMovedCards(grid: RefObject<HTMLElement | null>, ids: readonly number[]): void {
  const places = useRef<string[]>([]);
  const order = ids.join();

  useLayoutEffect(() => {
    const before = places.current;
    places.current = order ? order.split(',') : [];
    places.current.forEach((id, index) => {
      const card = grid.current?.children[index];
      if (index < before.length && before[index] !== id && card) markAsMoved(card as HTMLElement);
    });
  }, [grid, order]);
}
