export interface WindowBounds {
  x?: number;
  y?: number;
  width: number;
  height: number;
}

interface Screen {
  availLeft: number;
  availTop: number;
  availWidth: number;
  availHeight: number;
}

/** Keeps the size and drops a position that no screen shows any more: its monitor was unplugged or moved. */
export function inSight({ x, y, width, height }: WindowBounds, screens: Screen[]): WindowBounds {
  if (x === undefined || y === undefined) return { width, height };
  // The middle of the title bar is what a person needs to pull the window elsewhere.
  const middle = x + width / 2;
  const isShown = screens.some(
    ({ availLeft, availTop, availWidth, availHeight }) =>
      middle >= availLeft && middle < availLeft + availWidth && y >= availTop - 10 && y < availTop + availHeight - 30,
  );
  return isShown ? { x, y, width, height } : { width, height };
}
