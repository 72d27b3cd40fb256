import { expect, test } from 'vitest';

import { formatPhone, parseDbDate } from './format';

test('parseDbDate reads stored times as UTC', () => {
  expect(parseDbDate('2024-03-01 12:00:00')?.toISOString()).toBe('2024-03-01T12:00:00.000Z');
  expect(parseDbDate('2024-03-01T12:00:00.000Z')?.toISOString()).toBe('2024-03-01T12:00:00.000Z');
});

test('parseDbDate returns null for a text that isn’t a date', () => {
  expect(parseDbDate('amanhã')).toBeNull();
  expect(parseDbDate('')).toBeNull();
});

test('formatPhone formats numbers with an area code, and leaves all others unchanged', () => {
  expect(formatPhone('5511987654321')).toBe('(11) 98765-4321');
  expect(formatPhone('1133334444')).toBe('(11) 3333-4444');
  expect(formatPhone('190')).toBe('190');
  expect(formatPhone('0800 705 4050')).toBe('0800 705 4050');
});
