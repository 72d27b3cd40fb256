import { expect, test } from 'vitest';

import { isSameFile } from './browser';

test.each([
  ['file:///C:/ZarnFood/dist/splash.html', true],
  ['file:///D:/ZarnFood/dist/splash.html', false],
  ['about:blank', false],
])('a drive written as "C:" or "c:" is the same in a file URL: is %s the splash page? %s', (url, expected) => {
  expect(isSameFile(url, 'file:///c:/ZarnFood/dist/splash.html')).toBe(expected);
});
