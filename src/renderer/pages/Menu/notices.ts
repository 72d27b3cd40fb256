import { errorText, isFailure } from '@renderer/lib';
import type { Succeeded } from '@renderer/lib/errors';
import { toast } from '@renderer/ui';

// Notices keep away from the top right, where this page has its buttons: "Salvar" is often what comes next.
export const say = (text: string) => toast.success(text, { id: 'menu', position: 'top-left' });
export const complain = (text: string) => toast.error(text, { position: 'top-left' });

/** Waits for a change of the menu. If it fails, a toast gives the reason, or the fallback where there is none. */
export async function orReason<Answer>(request: Promise<Answer>, fallback: string): Promise<Succeeded<Answer> | false> {
  try {
    const answer = await request;
    if (!isFailure(answer)) return answer as Succeeded<Answer>;
    complain(answer.error || fallback);
  } catch (error) {
    console.error(fallback, error);
    complain(errorText(error, fallback));
  }
  return false;
}
