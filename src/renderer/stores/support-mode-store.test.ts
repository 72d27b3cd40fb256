import { expect, test } from 'vitest';

import { makeSupportModeKey } from './support-mode-store';

test('the support code consists of the day, month and hour with reversed digits', () => {
  expect(makeSupportModeKey(new Date(2026, 0, 2, 3))).toBe('201030');
});
