import { type FocusEvent, Fragment, type ReactNode, useLayoutEffect, useRef, useState } from 'react';

/** Rows beyond the window's edges, so that fast scrolling and the Tab key find them there. */
const SPARE_ROWS = 6;

export interface LongTableBodyProps<Row> {
  rows: readonly Row[];
  rowKey: (row: Row) => string | number;
  /** In pixels; every row has it. */
  rowHeight: number;
  /** One that must stay while it is out of sight: it is being dragged. */
  heldIndex?: number;
  /** Draws a TableRow that carries its place as `data-index`. */
  children: (row: Row, index: number) => ReactNode;
}

/**
 * The `<tbody>` of a TableFrame for hundreds of rows: only those in view are drawn, whatever scrolls them, and the one
 * that holds the focus. Give the head's cells widths and the table a fixed layout, or the columns move.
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
    // Scrolling doesn't bubble, but it can be seen on its way down.
    document.addEventListener('scroll', update, { capture: true, passive: true });
    addEventListener('resize', update);
    return () => {
      document.removeEventListener('scroll', update, { capture: true });
      removeEventListener('resize', update);
    };
  }, [rowHeight]);

  const drawn = new Set<number>();
  for (let index = Math.max(0, range.first); index < Math.min(rows.length, range.end); index++) drawn.add(index);
  for (const index of [focused, heldIndex]) if (index >= 0 && index < rows.length) drawn.add(index);

  const indexes = [...drawn].sort((a, b) => a - b);
  /** As high as the rows that are left out between two. */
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
