/**
 * The time in milliseconds by a clock that never jumps: this computer's time when the program started, plus what has
 * passed since. Use it to measure waits, because `Date.now()` jumps when somebody corrects the computer's clock.
 */
export const steadyNow = (): number => Math.round(performance.timeOrigin + performance.now());

/** Smaller changes of the clock are ignored, because every computer's clock drifts a little. */
const LEAST_CORRECTION_MS = 30_000;
const LOOK_EVERY_MS = 5000;

/**
 * How many milliseconds this computer's clock is ahead of `steadyNow()`. Each time the clock is corrected, an entry
 * with the new difference is added. `since` is the time of the correction, by `steadyNow()`.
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
 * Returns how many milliseconds have passed since this computer's clock showed `time`. The result is right even if the
 * clock was corrected in between.
 */
export function passedSince(time: Date | number): number {
  noticeCorrection();
  const now = steadyNow();
  const shownAt = ({ ahead }: { ahead: number }) => Number(time) - ahead;
  // A clock that is put back from 12:00 to 11:00 shows 11:30 twice. Use the later 11:30, so that the result is never
  // too large.
  const offset = clockOffsets.findLast((each, index) => {
    const until = clockOffsets[index + 1]?.since ?? now;
    // `clockOffsets` doesn't contain corrections below LEAST_CORRECTION_MS, so the times may be wrong by that much.
    return shownAt(each) >= each.since - LEAST_CORRECTION_MS && shownAt(each) <= until + LEAST_CORRECTION_MS;
  });
  return Math.max(0, now - shownAt(offset ?? clockOffsets.at(-1)!));
}

/**
 * The clock of an external server, such as iFood's. Dates from that server are compared with this clock, because the
 * computer's own clock may differ.
 */
export class PartnerClock {
  private ahead: number | undefined;

  /** Sets the clock by a date that the server has just written, such as the date header of a response. */
  set(shown: string | number | Date | null): void {
    const time = shown === null ? Number.NaN : new Date(shown).getTime();
    if (!Number.isNaN(time)) this.ahead = time - steadyNow();
  }

  now(): number {
    return this.ahead === undefined ? Date.now() : steadyNow() + this.ahead;
  }

  /** Converts a date from the server to this computer's time. */
  toLocal(time: Date): Date {
    return new Date(time.getTime() - this.now() + Date.now());
  }
}
