/** The time in milliseconds, for measuring waits. `Date.now()` would jump when the computer's clock is corrected. */
export const steadyNow = (): number => Math.round(performance.timeOrigin + performance.now());

/** Smaller changes of the clock are ignored, because every computer's clock drifts a little. */
const LEAST_CORRECTION_MS = 30_000;
const LOOK_EVERY_MS = 5000;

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

export function passedSince(time: Date | number): number {
  noticeCorrection();
  const now = steadyNow();
  const shownAt = ({ ahead }: { ahead: number }) => Number(time) - ahead;
  const offset = clockOffsets.findLast((each, index) => {
    const until = clockOffsets[index + 1]?.since ?? now;
    return shownAt(each) >= each.since - LEAST_CORRECTION_MS && shownAt(each) <= until + LEAST_CORRECTION_MS;
  });
  return Math.max(0, now - shownAt(offset ?? clockOffsets.at(-1)!));
}

/** The clock of an external server, such as iFood's. It may differ from this computer's clock. */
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

  toThisComputersTime(time: Date): Date {
    return new Date(time.getTime() - this.now() + Date.now());
  }
}
