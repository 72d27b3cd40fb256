import { setTimeout as wait } from 'node:timers/promises';

import { codeOf } from './errors';

const ATTEMPTS = 50;
const PAUSE_MS = 100;

/** Repeats an action while its file is in use. On Windows, virus scanners open each file that was just written. */
export async function whenFree<Result>(action: () => Result | Promise<Result>): Promise<Result> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await action();
    } catch (error) {
      if (attempt === ATTEMPTS || !/^(EBUSY|EPERM|EACCES)$/.test(codeOf(error))) throw error;
      await wait(PAUSE_MS);
    }
  }
}
