/*
 * Compares three URLs with one splash page address whose drive letter is lowercase: the same path,
 * another drive and a blank page.
 */
import { expect, test } from 'vitest';

import { isSameFile } from './browser';

test.each([
  ['file:///C:/ZarnFood/dist/splash.html', true],
  ['file:///D:/ZarnFood/dist/splash.html', false],
  ['about:blank', false],
])(
  'isSameFile ignores the case of the drive letter when it compares a URL with the splash page’s: %s gives %s',
  (url, expected) => {
    expect(isSameFile(url, 'file:///c:/ZarnFood/dist/splash.html')).toBe(expected);
  },
);
