import { toast } from '@renderer/ui/toast';
import type { Failure } from '@shared/types/outcome';

/** What a failed request says to a person: the shell puts the channel's name before the message. */
export function errorText(error: unknown, unknown = 'Erro desconhecido'): string {
  const message = error instanceof Error ? error.message : typeof error === 'string' ? error : '';
  return message.replace(/^Error invoking remote method '[^']*': /, '').replace(/^(\w*Error): /, '') || unknown;
}

/** An answer without its failures. */
export type Succeeded<Answer> = Exclude<Answer, Failure>;

export const isFailure = (answer: unknown): answer is Failure =>
  typeof answer === 'object' && answer !== null && 'success' in answer && answer.success === false;

/**
 * Waits for a request, and if it fails in either way, by an answer or by an error, says so in a toast:
 *
 *     const answer = await orToast(invoke(IpcChannel.TABLES_PAY_ITEMS, payment), 'Erro ao receber');
 *     if (answer === false) return;
 */
export async function orToast<Answer>(request: Promise<Answer>, title: string): Promise<Succeeded<Answer> | false> {
  try {
    const answer = await request;
    if (!isFailure(answer)) return answer as Succeeded<Answer>;
    toast.error(`${title}: ${answer.error}`);
  } catch (error) {
    console.error(`${title}:`, error);
    toast.error(`${title}: ${errorText(error)}`);
  }
  return false;
}
