import { expect, test } from 'vitest';

import { inSight } from './bounds';

const screen = { availLeft: 0, availTop: 0, availWidth: 1920, availHeight: 1040 };
const onTheLeft = { ...screen, availLeft: -1280, availWidth: 1280 };

test.each([
  ['as it was', { x: 100, y: 50 }, [screen], true],
  ['on the second monitor', { x: -1200, y: 50 }, [screen, onTheLeft], true],
  ['after that monitor is gone', { x: -1200, y: 50 }, [screen], false],
  ['below a screen that became smaller', { x: 100, y: 1060 }, [screen], false],
  ['never placed', {}, [screen], false],
])('a window %s', (_case, position, screens, stays) => {
  const size = { width: 800, height: 600 };
  expect(inSight({ ...position, ...size }, screens)).toEqual(stays ? { ...position, ...size } : size);
});
