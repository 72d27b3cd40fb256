/*
 * Checks time measurement while the computer's clock jumps. Advancing the fake timers moves both
 * `Date` and `performance`, as real time does, whereas `putClock` moves only `Date`, like someone
 * changing the clock.
 */
import { beforeEach, expect, test, vi } from 'vitest';

import { PartnerClock, passedSince, steadyNow } from './clock';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date', 'performance'] });
  return () => vi.useRealTimers();
});

const minutesSince = (time: number) => Math.round(passedSince(time) / MINUTE);
const putClock = (by: number) => vi.setSystemTime(Date.now() + by);

test.each([
  ['forward', 3 * HOUR],
  ['back', -3 * HOUR],
])('elapsed time is measured correctly even if the computer’s clock is put %s by three hours', (_way, by) => {
  const [before, start] = [Date.now(), steadyNow()];
  const longAgo = before - 24 * HOUR;
  vi.advanceTimersByTime(10 * MINUTE);
  putClock(by);
  // By `Date` alone, the result would be 190 or -170 minutes.
  expect(minutesSince(before)).toBe(10);
  vi.advanceTimersByTime(10 * MINUTE);
  const after = Date.now();
  vi.advanceTimersByTime(5 * MINUTE);
  expect([before, after, longAgo].map(minutesSince)).toEqual([25, 5, 24 * 60 + 25]);
  expect(steadyNow() - start).toBe(25 * MINUTE);
  // Undoes the jump; the call after it is made only for its effect, as its result is unused.
  putClock(-by);
  passedSince(0);
});

test('the time since a past event is measured correctly even if the computer’s clock was set back twice', () => {
  putClock(-55 * MINUTE);
  vi.advanceTimersByTime(MINUTE);
  passedSince(0);
  putClock(-5 * MINUTE);
  passedSince(0);
  const time = Date.now();
  vi.advanceTimersByTime(10 * MINUTE);
  expect(minutesSince(time)).toBe(10);
  // A result of -1 ms would round to -0, which `toBe(0)` rejects, so `passedSince` mustn't go
  // below zero here.
  expect(minutesSince(Date.now() + 1)).toBe(0); // rounding may put Date.now() a millisecond ahead
  putClock(HOUR);
  passedSince(0);
});

test('ZarnFood calculates the time left until a marketplace’s deadline correctly, even if the marketplace’s or this computer’s clock is wrong', () => {
  const clock = new PartnerClock();
  clock.set(new Date(Date.now() + HOUR).toUTCString());
  // A missing or unreadable date must leave the hour's difference set above in place.
  clock.set(null);
  clock.set('ontem');
  const deadline = new Date(clock.now() + 9 * MINUTE);
  expect(clock.toThisComputersTime(deadline).getTime() - Date.now()).toBe(9 * MINUTE);
  putClock(-2 * HOUR);
  expect(clock.toThisComputersTime(deadline).getTime() - Date.now()).toBe(9 * MINUTE);
});
