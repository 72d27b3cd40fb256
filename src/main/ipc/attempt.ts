import type { Failure } from '@shared/types/outcome';

import { loggerService } from '../services/logger.service';
import { Refusal, textFor } from '../utils/errors';

type Data = object | void;
/** A failure, or the action's result with `success: true` added. A result that has its own `success` keeps it. */
type Answer<D extends Data> =
  | Failure
  | (D extends { success: boolean } ? D : { success: true } & (D extends object ? D : object));

/** Runs a request's action. An error is logged and becomes `{ success: false, error }`, with a text for staff. */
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

/** Runs the action of a request that has no result, and returns `{ success: true }`. Errors are thrown. */
export async function done(action: () => unknown): Promise<{ success: true }> {
  await action();
  return { success: true };
}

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
