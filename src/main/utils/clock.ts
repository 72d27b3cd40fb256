/**
 * The time in milliseconds by a clock that never jumps: this computer's time when the program started, plus what has
 * passed since. Use it to measure waits, because `Date.now()` jumps when somebody corrects the computer's clock.
 */
export const steadyNow = (): number => Math.round(performance.timeOrigin + performance.now());

/**
 * If the clock has moved by less than this, nobody has corrected it: every computer's clock drifts a little, and there
 * are leap seconds.
 */
const LEAST_CORRECTION_MS = 30_000;
const LOOK_EVERY_MS = 5000;

/**
 * How many milliseconds this computer's clock is `ahead` of `steadyNow()`. The first entry is from the start of the
 * program. Each correction of the clock adds another one, which is valid from `since` on (a time of `steadyNow()`).
 */
const clockOffsets = [{ since: -Infinity, ahead: Date.now() - steadyNow() }];
const listeners: (() => void)[] = [];

function noticeCorrection(): void {
  const ahead = Date.now() - steadyNow();
  if (Math.abs(ahead - clockOffsets.at(-1)!.ahead) < LEAST_CORRECTION_MS) return;
  clockOffsets.push({ since: steadyNow(), ahead });
  for (const react of listeners) react();
}
setInterval(noticeCorrection, LOOK_EVERY_MS).unref();

/** Calls `react` whenever this computer's clock was corrected, so that timers that depend on it can be set again. */
export const onClockCorrected = (react: () => void): void => void listeners.push(react);

/**
 * Returns the milliseconds that have really passed since this computer's clock showed `time`, even if the clock was
 * corrected in between. If the clock was put back and showed `time` twice, the second time counts, so that nothing
 * seems older than it is.
 */
export function passedSince(time: Date | number): number {
  noticeCorrection();
  const now = steadyNow();
  const shownAt = ({ ahead }: { ahead: number }) => Number(time) - ahead;
  const offset = clockOffsets.findLast((each, index) => {
    const until = clockOffsets[index + 1]?.since ?? now;
    // A tolerance, because a correction is noticed up to 5 seconds late, and the two clocks drift apart.
    return shownAt(each) >= each.since - LEAST_CORRECTION_MS && shownAt(each) <= until + LEAST_CORRECTION_MS;
  });
  return Math.max(0, now - shownAt(offset ?? clockOffsets.at(-1)!));
}

/**
 * The clock of a server outside, such as iFood's. It may differ from this computer's clock, so dates that the server
 * sends are compared with the server's clock.
 */
export class PartnerClock {
  private ahead: number | undefined;

  /** Sets the clock by the date header of a response, or by another date that the server has written just now. */
  set(shown: string | number | Date | null): void {
    const time = shown === null ? Number.NaN : new Date(shown).getTime();
    if (!Number.isNaN(time)) this.ahead = time - steadyNow();
  }

  /** Returns the server's present time, or this computer's time if the server hasn't sent a date yet. */
  now(): number {
    return this.ahead === undefined ? Date.now() : steadyNow() + this.ahead;
  }

  /** Converts a date from the server to this computer's time. */
  toLocal(time: Date): Date {
    return new Date(time.getTime() - this.now() + Date.now());
  }
}
