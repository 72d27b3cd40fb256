import { expect, test } from 'vitest';

import { makeSupportModeKey } from './support-mode-store';

test('the support code changes with the day and the hour', () => {
  expect(makeSupportModeKey(new Date(2026, 0, 2, 3))).toBe('201030');
});
