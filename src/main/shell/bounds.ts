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

/**
 * Returns the window's stored size and position, or only the size if the window would be off-screen, for example after
 * a monitor was unplugged.
 */
export function withoutHiddenPosition({ x, y, width, height }: WindowBounds, screens: Screen[]): WindowBounds {
  if (x === undefined || y === undefined) return { width, height };
  // The window counts as shown if a monitor shows the middle of its title bar, so that the user can drag the window.
  const middle = x + width / 2;
  const isShown = screens.some(
    ({ availLeft, availTop, availWidth, availHeight }) =>
      middle >= availLeft && middle < availLeft + availWidth && y >= availTop - 10 && y < availTop + availHeight - 30,
  );
  return isShown ? { x, y, width, height } : { width, height };
}
