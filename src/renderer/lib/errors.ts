import { INVALID, toast, type ToastOptions } from '@renderer/ui/toast';
import type { Failure } from '@shared/types/outcome';

import { errorText, RequestRefused } from './refusals';

export { errorText, RequestRefused };

export type Succeeded<Answer> = Exclude<Answer, Failure>;

export const isFailure = (answer: unknown): answer is Failure =>
  typeof answer === 'object' && answer !== null && 'success' in answer && answer.success === false;

/** Waits for a request. Throws if the request fails, or if its response is `{ success: false }`. */
export async function orThrow<Answer>(request: Promise<Answer>): Promise<Succeeded<Answer>> {
  const answer = await request;
  if (isFailure(answer)) throw new RequestRefused(answer);
  return answer as Succeeded<Answer>;
}

/** For the `catch` of a request: throws the error again, with `text` before the message. */
export const rethrowWithPrefix =
  (text: string) =>
  (error: unknown): never => {
    const words = `${text} ${errorText(error, '')}`.trim();
    // A RequestRefused must stay a RequestRefused, so that the error tracker ignores it.
    throw error instanceof RequestRefused
      ? new RequestRefused({ success: false, error: words })
      : new Error(words, { cause: error });
  };

/** If the request throws or returns `{ success: false }`, a toast shows the reason, and the result is false. */
export const orToast = <Answer>(
  request: Promise<Answer>,
  title: string,
  options?: ToastOptions,
): Promise<Succeeded<Answer> | false> => orShow(request, title, (error) => `${title}: ${errorText(error)}`, options);

/**
 * Waits for a request. If it fails, shows the error's text in a toast, or `fallback` if there is none, and returns
 * false.
 */
export const orReason = <Answer>(
  request: Promise<Answer>,
  fallback: string,
  options?: ToastOptions,
): Promise<Succeeded<Answer> | false> => orShow(request, fallback, (error) => errorText(error, fallback), options);

async function orShow<Answer>(
  request: Promise<Answer>,
  what: string,
  describe: (error: unknown) => string,
  options?: ToastOptions,
): Promise<Succeeded<Answer> | false> {
  // The id of the error toast. If the request is repeated and succeeds, the toast with this id is removed.
  const id = options?.id ?? what;
  try {
    const answer = await orThrow(request);
    toast.dismiss(id);
    toast.dismiss(INVALID); // the toast about invalid input, which the user has corrected
    return answer;
  } catch (error) {
    console.error(`${what}:`, error);
    toast.error(describe(error), { ...options, id });
    return false;
  }
}
