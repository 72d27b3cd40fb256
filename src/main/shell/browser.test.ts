import { expect, test } from 'vitest';

import { isSameFile } from './browser';

test.each([
  ['file:///C:/ZarnFood/dist/splash.html', true],
  ['file:///D:/ZarnFood/dist/splash.html', false],
  ['about:blank', false],
])(
  'the splash page is recognised by its URL, whether the drive letter is a capital or not: %s gives %s',
  (url, expected) => {
    expect(isSameFile(url, 'file:///c:/ZarnFood/dist/splash.html')).toBe(expected);
  },
);
