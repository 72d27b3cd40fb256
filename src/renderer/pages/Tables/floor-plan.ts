import type { TableSummary } from '@shared/channels/tables';
import { groupBy } from '@shared/utils/group-by';

/** Positions on the floor map, by the table's id. */
export type Positions = Readonly<Record<number, Pick<TableSummary, 'posX' | 'posY'>>>;

const LONG = 145;
const SHORT = 95;
const SIZES: Partial<Record<TableSummary['shape'], { width: number; height: number }>> = {
  horizontal: { width: LONG, height: SHORT },
  vertical: { width: SHORT, height: LONG },
};
const SQUARE = { width: 100, height: 100 };

export const sizeOf = ({ shape }: Pick<TableSummary, 'shape'>) => SIZES[shape] ?? SQUARE;

/** The position of a table after it was dragged: in whole pixels, and never beyond the upper or left edge. */
export const movedBy = ({ posX, posY }: Pick<TableSummary, 'posX' | 'posY'>, by: { x: number; y: number }) => ({
  posX: Math.max(0, Math.round(posX + by.x)),
  posY: Math.max(0, Math.round(posY + by.y)),
});

const MARGIN = 24;

/** The size of the map: just large enough to show every table. */
export const extentOf = (tables: TableSummary[]) => ({
  width: Math.max(0, ...tables.map((table) => table.posX + sizeOf(table).width)) + MARGIN,
  height: Math.max(0, ...tables.map((table) => table.posY + sizeOf(table).height)) + MARGIN,
});

const ROW_WIDTH = 1150;
const GAP = 20;

/** Puts all tables in rows, area by area, so that none of them lie on top of each other. */
export function arrange(tables: TableSummary[]): Positions {
  const positions: Record<number, Positions[number]> = {};
  let y = MARGIN;
  for (const neighbours of groupBy(tables, ({ area }) => area).values()) {
    const rowHeight = Math.max(...neighbours.map((table) => sizeOf(table).height));
    let x = MARGIN;
    for (const table of neighbours) {
      if (x + sizeOf(table).width > ROW_WIDTH) {
        x = MARGIN;
        y += rowHeight + GAP;
      }
      positions[table.id] = { posX: x, posY: y };
      x += sizeOf(table).width + GAP;
    }
    y += rowHeight + 3 * GAP;
  }
  return positions;
}
