import { afterEach, expect, test, vi } from 'vitest';

import { resolveImageUrl } from './image-url';

afterEach(() => vi.unstubAllGlobals());

test.each([
  ['', '', ''],
  ['https://x.com/a.jpg', 'https://x.com/a.jpg', 'https://x.com/a.jpg'],
  ['media://images/logos/l.png', '/media/images/logos/l.png', '/api/images/products/l.png'],
  ['images\\products\\a b.jpg', '/media/images/products/a%20b.jpg', '/api/images/products/a%20b.jpg'],
  ['images/products/', '/media/images/products/', '/api/images/products/'],
])(
  'a picture’s stored path becomes a web address for ZarnFood’s window and one for browsers: "%s" gives "%s" and "%s"',
  (reference, inWindow, inBrowser) => {
    vi.stubGlobal('window', { desktop: {} });
    expect(resolveImageUrl(reference)).toBe(inWindow);
    vi.stubGlobal('window', {});
    expect(resolveImageUrl(reference)).toBe(inBrowser);
  },
);
