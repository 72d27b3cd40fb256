import { expect, test } from 'vitest';

import { cn } from './cn';

test.each([
  [['h-8 w-8', 'size-11'], 'size-11'],
  [['size-8', 'w-11'], 'size-8 w-11'], // `size-8` stays, because it also sets the height
  [['px-4 py-2', 'p-0'], 'p-0'],
  [['p-4', 'px-2'], 'p-4 px-2'],
  [['text-sm text-muted', 'text-danger'], 'text-sm text-danger'],
  [['bg-surface hover:bg-sunken', 'bg-canvas'], 'hover:bg-sunken bg-canvas'],
  [['flex', false, undefined, { hidden: true, grid: false }, ['items-center']], 'hidden items-center'],
  [['data-[side=top]:mt-1', 'data-[side=top]:mt-2'], 'data-[side=top]:mt-2'],
  [['text-lg whitespace-nowrap', 'whitespace-normal text-balance'], 'text-lg whitespace-normal text-balance'],
  [['tint-status-new tinted', 'tint-danger'], 'tinted tint-danger'],
  [['border-b border-line', 'border-danger'], 'border-b border-danger'],
])('a CSS class is dropped if a later class overrides all of its styles: %j becomes "%s"', (names, expected) => {
  expect(cn(...names)).toBe(expected);
});
