import { expect, test } from 'vitest';

import { isSameFile } from './browser';

test.each([
  ['file:///C:/ZarnFood/dist/splash.html', true],
  ['file:///D:/ZarnFood/dist/splash.html', false],
  ['about:blank', false],
])('file URLs are equal even if one has "C:" and the other "c:": is %s the splash page? %s', (url, expected) => {
  expect(isSameFile(url, 'file:///c:/ZarnFood/dist/splash.html')).toBe(expected);
});
