import { orToast } from '@renderer/lib';
import type { Outcome } from '@shared/types/outcome';

const REFUSALS: Readonly<Record<string, string>> = {
  'Order not found': 'O pedido não existe mais.',
  'Status transition not allowed': 'O pedido já tinha mudado de situação.',
};

/** Waits for a change of an order. A refusal is shown, in words for staff, and answers false. */
export async function changeOrder(request: Promise<Outcome>, failure: string): Promise<boolean> {
  const answer = request.then((outcome) =>
    outcome.success ? outcome : { ...outcome, error: REFUSALS[outcome.error] ?? outcome.error },
  );
  return (await orToast(answer, failure)) !== false;
}
