import { expect, test } from 'vitest';

import { isSameFile } from './browser';

test.each([
  ['file:///C:/ZarnFood/dist/splash.html', true],
  ['file:///D:/ZarnFood/dist/splash.html', false],
  ['about:blank', false],
])(
  'two URLs of the same file count as equal even if only one has a capital drive letter: %s gives %s',
  (url, expected) => {
    expect(isSameFile(url, 'file:///c:/ZarnFood/dist/splash.html')).toBe(expected);
  },
);
