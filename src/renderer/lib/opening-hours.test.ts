import { WEEKDAYS } from '@shared/types/opening-hours';
import { expect, test } from 'vitest';

import { DEFAULT_DAY, parseTime, readWeek } from './opening-hours';

test.each([
  ['empty', '{}'],
  ['invalid JSON', 'seg a sex'],
  ['null', 'null'],
  ['undefined', undefined],
])('all seven days get the default opening hours if the stored opening hours are %s', (_case, stored) => {
  const week = readWeek(stored);
  expect(Object.keys(week)).toEqual([...WEEKDAYS]);
  expect(Object.values(week)).toEqual(WEEKDAYS.map(() => DEFAULT_DAY));
});

test('if a day has no stored closing time, readWeek fills in the default closing time', () => {
  const week = readWeek(
    JSON.stringify({ sex: { open: '18:00', close: '', active: true }, dom: { ...DEFAULT_DAY, active: false } }),
  );
  expect(week.sex).toEqual({ open: '18:00', close: '22:00', active: true });
  expect(week.dom.active).toBe(false);
});

test.each([
  ['1830', '18:30'],
  ['18:30', '18:30'],
  ['930', '09:30'],
  ['9', '09:00'],
  ['18', '18:00'],
  ['18h', '18:00'],
  ['10h30', '10:30'],
  ['18.30', '18:30'],
  ['24:00', '00:00'], // midnight
  ['24:30', undefined],
  ['25', undefined],
  ['1890', undefined],
  ['18:3', undefined],
])('a typed time needs no colon, and an impossible time is refused: parseTime("%s") returns %s', (typed, time) => {
  expect(parseTime(typed)).toBe(time);
});
