import { errorText, isFailure } from '@renderer/lib';
import type { Succeeded } from '@renderer/lib/errors';
import { toast } from '@renderer/ui';

/** Waits for a change of the menu. If it fails, a toast gives the reason, or the fallback where there is none. */
export async function orReason<Answer>(request: Promise<Answer>, fallback: string): Promise<Succeeded<Answer> | false> {
  try {
    const answer = await request;
    if (!isFailure(answer)) return answer as Succeeded<Answer>;
    toast.error(answer.error || fallback);
  } catch (error) {
    console.error(fallback, error);
    toast.error(errorText(error, fallback));
  }
  return false;
}
