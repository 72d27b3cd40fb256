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

/** The window's stored bounds, without the position if no monitor shows it any more (one was unplugged or moved). */
export function withoutHiddenPosition({ x, y, width, height }: WindowBounds, screens: Screen[]): WindowBounds {
  if (x === undefined || y === undefined) return { width, height };
  // A window counts as shown if the user can drag it by the middle of its title bar. The bar may begin up to 10 pixels
  // above the screen's top, and must begin more than 30 pixels above its bottom.
  const middle = x + width / 2;
  const isShown = screens.some(
    ({ availLeft, availTop, availWidth, availHeight }) =>
      middle >= availLeft && middle < availLeft + availWidth && y >= availTop - 10 && y < availTop + availHeight - 30,
  );
  return isShown ? { x, y, width, height } : { width, height };
}
