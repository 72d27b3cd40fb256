import { type RefObject, useLayoutEffect, useRef } from 'react';

const LEAVE_MS = 200;
const MOVE_MS = 350;
/** A filter or the first load changes the whole list: then nothing is followed by eye. */
const MOST_CHANGES = 12;
/** Settles like a stiff spring. */
const SPRING = 'cubic-bezier(0.22, 1.15, 0.36, 1)';

interface Place {
  top: number;
  node: HTMLElement;
}

/**
 * Shows where cards went: a new one fades in, the others slide to their new places, and one that left fades out where
 * it stood. Meanwhile it also keeps the second tap of an impatient finger from the card that moves up.
 */
export function useListMotion(list: RefObject<HTMLElement | null>, ids: readonly number[]): void {
  const places = useRef<Map<string, Place> | null>(null);
  const order = ids.join();

  useLayoutEffect(() => {
    const container = list.current;
    if (!container) return;
    const before = places.current;
    const after = new Map<string, Place>();
    const keys = order ? order.split(',') : [];
    keys.forEach((key, index) => {
      const node = container.children[index] as HTMLElement;
      after.set(key, { top: node.offsetTop, node });
    });
    places.current = after;
    if (!before || matchMedia('(prefers-reduced-motion: reduce)').matches) return;

    const left = [...before].filter(([key]) => !after.has(key));
    const come = keys.filter((key) => !before.has(key));
    if (left.length + come.length > MOST_CHANGES) return;
    for (const [, place] of left) fadeOut(container, place);
    for (const key of come) fadeIn(after.get(key)!.node);
    const view = { top: container.scrollTop, bottom: container.scrollTop + container.clientHeight };
    for (const [key, { top, node }] of after) {
      const moved = (before.get(key)?.top ?? top) - top;
      if (moved !== 0 && top < view.bottom && top + node.offsetHeight > view.top) slide(node, moved);
    }
  }, [list, order]);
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
