import { type FocusEvent, Fragment, type ReactNode, useLayoutEffect, useRef, useState } from 'react';

/**
 * How many extra rows are drawn above and below the visible ones, so that fast scrolling shows no gaps and Tab reaches
 * the next row.
 */
const SPARE_ROWS = 6;

export interface LongTableBodyProps<Row> {
  rows: readonly Row[];
  rowKey: (row: Row) => string | number;
  /** The height in pixels, which must be the same for all rows. */
  rowHeight: number;
  /** The index of the row that is being dragged. It stays drawn even while it is scrolled out of sight. */
  heldIndex?: number;
  /** Draws a TableRow, which must have its index in the attribute `data-index`. */
  children: (row: Row, index: number) => ReactNode;
}

/**
 * Draws only the rows near the visible area. Give the table `table-fixed` and column widths, or columns would resize
 * whenever other rows are drawn.
 */
export function LongTableBody<Row>({ rows, rowKey, rowHeight, heldIndex = -1, children }: LongTableBodyProps<Row>) {
  const body = useRef<HTMLTableSectionElement>(null);
  const [range, setRange] = useState({ first: 0, end: SPARE_ROWS * 3 });
  const [focused, setFocused] = useState(-1);

  useLayoutEffect(() => {
    function update() {
      const above = -body.current!.getBoundingClientRect().top;
      const first = Math.floor(above / rowHeight) - SPARE_ROWS;
      const end = Math.ceil((above + innerHeight) / rowHeight) + SPARE_ROWS;
      setRange((last) => (last.first === first && last.end === end ? last : { first, end }));
    }
    update();
    // Scroll events don't bubble, so `capture` is needed to notice the scrolling of any element around the table.
    document.addEventListener('scroll', update, { capture: true, passive: true });
    addEventListener('resize', update);
    return () => {
      document.removeEventListener('scroll', update, { capture: true });
      removeEventListener('resize', update);
    };
  }, [rowHeight]);

  const drawn = new Set<number>();
  for (let index = Math.max(0, range.first); index < Math.min(rows.length, range.end); index++) drawn.add(index);
  // Also draw the focused row and the dragged row while they are out of sight, or the focus or the drag would end.
  for (const index of [focused, heldIndex]) if (index >= 0 && index < rows.length) drawn.add(index);

  const indexes = [...drawn].sort((a, b) => a - b);
  /** An empty row in place of the rows between `last` and `next`, which aren't drawn. It has the same total height. */
  const gap = (last: number, next: number) =>
    next - last > 1 && <tr aria-hidden style={{ height: (next - last - 1) * rowHeight }} />;
  const followFocus = {
    onFocus: ({ target }: FocusEvent) => {
      const index = target.closest<HTMLElement>('[data-index]')?.dataset.index;
      setFocused(index === undefined ? -1 : Number(index));
    },
    onBlur: () => setFocused(-1),
  };

  return (
    <tbody ref={body} {...followFocus}>
      {indexes.map((index, position) => (
        <Fragment key={rowKey(rows[index]!)}>
          {gap(indexes[position - 1] ?? -1, index)}
          {children(rows[index]!, index)}
        </Fragment>
      ))}
      {gap(indexes.at(-1) ?? -1, rows.length)}
    </tbody>
  );
}
