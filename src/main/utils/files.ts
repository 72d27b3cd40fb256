import { setTimeout as wait } from 'node:timers/promises';

import { codeOf } from './errors';

const ATTEMPTS = 50;
const PAUSE_MS = 100;

/**
 * Renames or removes a file, also one that is held for a moment: on Windows a virus scanner opens whatever was just
 * written. What is still held after some seconds fails.
 */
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
