import { markAsMoved } from '@renderer/lib/stray-press';
import { type RefObject, useLayoutEffect, useRef } from 'react';

const LEAVE_MS = 200;
const MOVE_MS = 350;
/** If more cards than this appear or disappear at once, such as after a search, nothing is animated. */
const MOST_CHANGES = 12;
/** An easing function that moves slightly too far and then back, like a stiff spring. */
const SPRING = 'cubic-bezier(0.22, 1.15, 0.36, 1)';

interface Place {
  top: number;
  node: HTMLElement;
}

type Places = Map<string, Place>;

/** Animates a list of cards: new cards fade in, removed ones fade out, and the others slide to their new places. */
export function useListMotion(list: RefObject<HTMLElement | null>, ids: readonly number[]): void {
  const places = useRef<Places | null>(null);
  const order = ids.join();

  useLayoutEffect(() => {
    const container = list.current;
    if (!container) return;
    const before = places.current;
    const after = measure(container, order ? order.split(',') : []);
    places.current = after;
    if (!before) return;

    const scrolled = keepFirstVisibleCardInPlace(container, before, after);
    const removed = [...before].filter(([key]) => !after.has(key)).map(([, place]) => place);
    const added = [...after].filter(([key]) => !before.has(key)).map(([, { node }]) => node);
    const moved = [...after].flatMap(([key, { top, node }]) => {
      const distance = (before.get(key)?.top ?? top) - top + scrolled;
      return before.has(key) && distance !== 0 ? [{ node, distance }] : [];
    });
    // New cards in places where other cards were before. They ignore clicks for a moment, because staff may have aimed
    // at the earlier card.
    const tookAPlace = [...after.values()]
      .slice(0, before.size)
      .flatMap(({ node }) => (added.includes(node) ? [node] : []));
    for (const node of [...tookAPlace, ...moved.map((card) => card.node)]) markAsMoved(node);

    if (removed.length + added.length > MOST_CHANGES || matchMedia('(prefers-reduced-motion: reduce)').matches) return;
    for (const place of removed) fadeOut(container, place);
    for (const node of added) fadeIn(node);
    for (const { node, distance } of moved) if (isInView(container, node)) slide(node, distance);
  }, [list, order]);
}

/** The cards in the list, without the copies of removed cards that are still fading out. */
const cardsOf = (container: HTMLElement) => container.querySelectorAll<HTMLElement>(':scope > :not([aria-hidden])');

function measure(container: HTMLElement, keys: string[]): Places {
  const cards = cardsOf(container);
  return new Map(keys.map((key, index) => [key, { top: cards[index]!.offsetTop, node: cards[index]! }]));
}

function keepFirstVisibleCardInPlace(container: HTMLElement, before: Places, after: Places): number {
  const start = container.scrollTop;
  const [key, was] = [...before].find(([, { top }]) => top >= start) ?? [];
  const is = key === undefined ? undefined : after.get(key);
  if (start === 0 || !was || !is) return 0;
  container.scrollTop += is.top - was.top;
  return container.scrollTop - start;
}

function isInView({ scrollTop, clientHeight }: HTMLElement, { offsetTop, offsetHeight }: HTMLElement): boolean {
  return offsetTop < scrollTop + clientHeight && offsetTop + offsetHeight > scrollTop;
}

const fadeIn = (node: HTMLElement) =>
  node.animate([{ opacity: 0, transform: 'translateY(12px) scale(0.95)' }, {}], { duration: 250, easing: 'ease-out' });

const slide = (node: HTMLElement, from: number) =>
  node.animate([{ transform: `translateY(${from}px)` }, {}], { duration: MOVE_MS, easing: SPRING });

function fadeOut(container: HTMLElement, { top, node }: Place) {
  const ghost = node.cloneNode(true) as HTMLElement;
  ghost.setAttribute('aria-hidden', 'true');
  Object.assign(ghost.style, { position: 'absolute', top: `${top}px`, left: '0.5rem', right: '0.5rem', margin: '0' });
  container.append(ghost);
  const motion = ghost.animate([{}, { opacity: 0, transform: 'scale(0.9)' }], { duration: LEAVE_MS, fill: 'forwards' });
  motion.onfinish = () => ghost.remove();
}
