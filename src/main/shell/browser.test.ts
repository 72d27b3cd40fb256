import { expect, test } from 'vitest';

import { isSameFile } from './browser';

test.each([
  ['file:///C:/ZarnFood/dist/splash.html', true],
  ['file:///D:/ZarnFood/dist/splash.html', false],
  ['about:blank', false],
])('the splash page’s URL is recognised whether its drive is written "C:" or "c:": %s gives %s', (url, expected) => {
  expect(isSameFile(url, 'file:///c:/ZarnFood/dist/splash.html')).toBe(expected);
});
