import { errorText, isFailure } from '@renderer/lib';
import type { Succeeded } from '@renderer/lib/errors';
import { toast } from '@renderer/ui';
import type { Outcome } from '@shared/types/outcome';

export const say = (text: string) => toast.success(text, { id: 'menu' });
export const complain = (text: string, description?: string) => toast.error(text, { description });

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

/** Waits for a deletion. What the stock's history or a purchase names can't go, and nobody could guess that. */
export async function isDeleted(request: Promise<Outcome>, failure: string): Promise<boolean> {
  const answer = await request.catch((error: unknown) => ({ success: false as const, error: errorText(error) }));
  if (answer.success) return true;
  const isInUse = answer.error.includes('FOREIGN KEY');
  complain(failure, isInUse ? 'Há estoque ou compras registrados. Desative em vez de excluir.' : undefined);
  return false;
}
