import type { Failure } from '@shared/types/outcome';

import { loggerService } from '../services/logger.service';
import { Refusal, textFor } from '../utils/errors';

type Data = object | void;
/** An action may answer a `success` of its own, where a "no" has more to say than its reason. */
type Answer<D extends Data> =
  | Failure
  | (D extends { success: boolean } ? D : { success: true } & (D extends object ? D : object));

/** Runs what a request asks for and turns a failure into a logged answer that its reader understands. */
export async function attempt<D extends Data>(
  module: string,
  failure: string,
  action: () => D | Promise<D>,
): Promise<Answer<D>> {
  try {
    return { success: true, ...(await action()) } as Answer<D>;
  } catch (error) {
    loggerService.error(module, failure, error);
    return failureOf(error);
  }
}

/** For a request that answers no more than that it was done. What fails is thrown. */
export async function done(action: () => unknown): Promise<{ success: true }> {
  await action();
  return { success: true };
}

/** For a request whose answer has no room for a failure: it is logged, and the fallback answered. */
export async function attemptOr<Result, Fallback>(
  fallback: Fallback,
  module: string,
  failure: string,
  action: () => Result | Promise<Result>,
): Promise<Result | Fallback> {
  try {
    return await action();
  } catch (error) {
    loggerService.error(module, failure, error);
    return fallback;
  }
}

export const failureOf = (error: unknown): Failure => ({
  success: false,
  error: textFor(error),
  ...(error instanceof Refusal && error.code && { code: error.code }),
});
