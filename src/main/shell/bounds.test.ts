/*
 * Runs `withoutHiddenPosition` on a window of 800 × 600. Each row gives a stored position, the
 * monitors, and whether that position is kept.
 */
import { expect, test } from 'vitest';

import { withoutHiddenPosition } from './bounds';

const screen = { availLeft: 0, availTop: 0, availWidth: 1920, availHeight: 1040 };
const onTheLeft = { ...screen, availLeft: -1280, availWidth: 1280 };

// The middle is 400 to the right of x: -1200 gives -800, which only `onTheLeft` (-1280 to 0)
// covers. A y of 1060 is past the limit of 1040 - 30 = 1010.
test.each([
  ['on the only monitor', { x: 100, y: 50 }, [screen], true],
  ['on the second monitor', { x: -1200, y: 50 }, [screen, onTheLeft], true],
  ['on a monitor that was unplugged', { x: -1200, y: 50 }, [screen], false],
  ['below a screen that became smaller', { x: 100, y: 1060 }, [screen], false],
  ['not stored yet', {}, [screen], false],
])(
  'ZarnFood’s window opens at its last position only if that position is visible on a monitor: %s',
  (_case, position, screens, stays) => {
    const size = { width: 800, height: 600 };
    expect(withoutHiddenPosition({ ...position, ...size }, screens)).toEqual(stays ? { ...position, ...size } : size);
  },
);
