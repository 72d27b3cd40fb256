import { INVALID, toast, type ToastOptions } from '@renderer/ui/toast';
import type { Failure } from '@shared/types/outcome';

import { errorText, RequestRefused } from './refusals';

export { errorText, RequestRefused };

/** An answer without its failures. */
export type Succeeded<Answer> = Exclude<Answer, Failure>;

export const isFailure = (answer: unknown): answer is Failure =>
  typeof answer === 'object' && answer !== null && 'success' in answer && answer.success === false;

/** Waits for a request. An answer that reports a failure fails like a request that got none. */
export async function orThrow<Answer>(request: Promise<Answer>): Promise<Succeeded<Answer>> {
  const answer = await request;
  if (isFailure(answer)) throw new RequestRefused(answer);
  return answer as Succeeded<Answer>;
}

/** For a request that may fail: this text, and then the reason where we know it. A refusal stays one: it is no fault. */
export const rethrowWithPrefix =
  (text: string) =>
  (error: unknown): never => {
    const words = `${text} ${errorText(error, '')}`.trim();
    throw error instanceof RequestRefused
      ? new RequestRefused({ success: false, error: words })
      : new Error(words, { cause: error });
  };

/**
 * Waits for a request, and if it fails in either way, by an answer or by an error, says so in a toast:
 *
 *     const answer = await orToast(invoke(IpcChannel.TABLES_PAY_ITEMS, payment), 'Erro ao receber');
 *     if (answer === false) return;
 */
export const orToast = <Answer>(
  request: Promise<Answer>,
  title: string,
  options?: ToastOptions,
): Promise<Succeeded<Answer> | false> => orShow(request, title, (error) => `${title}: ${errorText(error)}`, options);

/** The same with the reason alone, where it needs no introduction. `fallback` stands in for a reason without words. */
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
  // What failed until now has worked: its notice goes. A list whose entries fail one by one names each of them.
  const id = options?.id ?? what;
  try {
    const answer = await orThrow(request);
    toast.dismiss(id);
    toast.dismiss(INVALID);
    return answer;
  } catch (error) {
    console.error(`${what}:`, error);
    toast.error(describe(error), { ...options, id });
    return false;
  }
}
