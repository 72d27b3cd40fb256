import { afterEach, expect, test, vi } from 'vitest';

import { resolveImageUrl } from './image-url';

afterEach(() => vi.unstubAllGlobals());

test('a dish without a picture gets no picture address', () => {
  expect(resolveImageUrl('')).toBe('');
});

test.each([
  ['https://x.com/a.jpg', 'https://x.com/a.jpg'],
  ['media://images/logos/l.png', '/media/images/logos/l.png'],
  ['images\\products\\a b.jpg', '/media/images/products/a%20b.jpg'],
  ['images/products/', '/media/images/products/'],
])(
  'on the restaurant’s computer, a picture’s stored path is turned into the URL that loads it: "%s" gives "%s"',
  (reference, url) => {
    vi.stubGlobal('window', { desktop: {} });
    expect(resolveImageUrl(reference)).toBe(url);
  },
);

test.each([
  ['https://x.com/a.jpg', 'https://x.com/a.jpg'],
  ['media://images/logos/l.png', '/api/images/products/l.png'],
  ['images\\products\\a b.jpg', '/api/images/products/a%20b.jpg'],
  ['images/products/', '/api/images/products/'],
])(
  'on a waiter’s phone, a picture’s stored path is turned into the URL that loads it: "%s" gives "%s"',
  (reference, url) => {
    vi.stubGlobal('window', {});
    expect(resolveImageUrl(reference)).toBe(url);
  },
);
