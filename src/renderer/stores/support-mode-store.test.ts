import { expect, test } from 'vitest';

import { makeSupportModeKey } from './support-mode-store';

test('the support code consists of the day, the month and the hour, each with its two digits reversed', () => {
  expect(makeSupportModeKey(new Date(2026, 0, 2, 3))).toBe('201030');
});
