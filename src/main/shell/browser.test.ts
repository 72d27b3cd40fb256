import { expect, test } from 'vitest';

import { isSameFile } from './browser';

test.each([
  ['file:///C:/ZarnFood/dist/splash.html', true],
  ['file:///D:/ZarnFood/dist/splash.html', false],
  ['about:blank', false],
])('a window that shows %s is the splash: %s', (url, expected) => {
  expect(isSameFile(url, 'file:///c:/ZarnFood/dist/splash.html')).toBe(expected);
});
