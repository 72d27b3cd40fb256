/**
 * Milliseconds that nobody can put forward or back: what the clock said when the program started, counted on from
 * there. For waits, and whatever else is compared only with itself.
 */
export const steadyNow = (): number => Math.round(performance.timeOrigin + performance.now());

/** Less is the drift of any computer's clock, or a leap second. */
const LEAST_CORRECTION_MS = 30_000;
const LOOK_EVERY_MS = 5000;

/** By how much the clock was ahead of the steady one, each time from then on. */
const settings = [{ since: -Infinity, ahead: Date.now() - steadyNow() }];
const listeners: (() => void)[] = [];

function noticeCorrection(): void {
  const ahead = Date.now() - steadyNow();
  if (Math.abs(ahead - settings.at(-1)!.ahead) < LEAST_CORRECTION_MS) return;
  settings.push({ since: steadyNow(), ahead });
  for (const react of listeners) react();
}
setInterval(noticeCorrection, LOOK_EVERY_MS).unref();

/** For waits that are stored as a time of day. */
export const whenClockMoves = (react: () => void): void => void listeners.push(react);

/**
 * How many milliseconds have really passed since this computer's clock said so, though it was put right meanwhile.
 * Where a clock that was put back says the same hour twice, it is taken for the second one: nothing gets too old too
 * soon.
 */
export function passedSince(time: Date | number): number {
  noticeCorrection();
  const now = steadyNow();
  const shownAt = ({ ahead }: { ahead: number }) => Number(time) - ahead;
  const setting = settings.findLast((each, index) => {
    const until = settings[index + 1]?.since ?? now;
    // A correction is noticed late, and the two clocks never run quite alike.
    return shownAt(each) >= each.since - LEAST_CORRECTION_MS && shownAt(each) <= until + LEAST_CORRECTION_MS;
  });
  return Math.max(0, now - shownAt(setting ?? settings.at(-1)!));
}

/** What somebody outside dates is compared with the clock there: each answer says what that one shows. */
export class PartnerClock {
  private ahead: number | undefined;

  /** A date header, or any date that was written there just now. */
  set(shown: string | number | Date | null): void {
    const time = shown === null ? Number.NaN : new Date(shown).getTime();
    if (!Number.isNaN(time)) this.ahead = time - steadyNow();
  }

  /** Until somebody has answered, it is this computer's. */
  now(): number {
    return this.ahead === undefined ? Date.now() : steadyNow() + this.ahead;
  }

  /** When this computer's clock shows, or showed, what that one calls `time`. */
  toLocal(time: Date): Date {
    return new Date(time.getTime() - this.now() + Date.now());
  }
}
