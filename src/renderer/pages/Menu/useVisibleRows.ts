import { type FocusEvent, useLayoutEffect, useRef, useState } from 'react';

/** Rows beyond the window's edges, so that fast scrolling and the Tab key find them there. */
const SPARE_ROWS = 6;

/**
 * Which of many rows of one height are worth drawing: those in view, whatever scrolls them. The row that holds the
 * focus and the one that is being dragged stay while they are out of sight.
 */
export function useVisibleRows(count: number, rowHeight: number) {
  const body = useRef<HTMLTableSectionElement>(null);
  const [range, setRange] = useState({ first: 0, end: SPARE_ROWS * 3 });
  const [focused, setFocused] = useState<number | null>(null);

  useLayoutEffect(() => {
    function update() {
      const above = -body.current!.getBoundingClientRect().top;
      const first = Math.floor(above / rowHeight) - SPARE_ROWS;
      const end = Math.ceil((above + innerHeight) / rowHeight) + SPARE_ROWS;
      setRange((last) => (last.first === first && last.end === end ? last : { first, end }));
    }
    update();
    // Scrolling doesn't bubble, but it can be seen on its way down.
    document.addEventListener('scroll', update, { capture: true, passive: true });
    addEventListener('resize', update);
    return () => {
      document.removeEventListener('scroll', update, { capture: true });
      removeEventListener('resize', update);
    };
  }, [rowHeight]);

  /** In order, with the height of the rows that are left out before each. */
  function visibleRows(draggedIndex: number) {
    const wanted = new Set<number>();
    for (let index = Math.max(0, range.first); index < Math.min(count, range.end); index++) wanted.add(index);
    for (const index of [focused ?? -1, draggedIndex]) if (index >= 0 && index < count) wanted.add(index);
    let next = 0;
    const rows = [...wanted]
      .toSorted((a, b) => a - b)
      .map((index) => {
        const gap = (index - next) * rowHeight;
        next = index + 1;
        return { index, gap };
      });
    return { rows, gapAfter: (count - next) * rowHeight };
  }

  return {
    bodyProps: {
      ref: body,
      onFocus: ({ target }: FocusEvent) => {
        const index = target.closest<HTMLElement>('[data-index]')?.dataset.index;
        setFocused(index === undefined ? null : Number(index));
      },
      onBlur: () => setFocused(null),
    },
    visibleRows,
  };
}
