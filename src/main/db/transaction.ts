import { sqlite } from './connection';

type Effect = () => void;

let pendingEffects: Effect[] | undefined;

/** Created once, because creating it takes longer than running a typical statement. */
const inTransaction = sqlite.transaction((body: () => unknown) => body());

/**
 * Runs the body in a transaction: all that it writes through `db`, in any service, is stored together or not at all. A
 * transaction inside another one joins it. The body must be synchronous, so that nothing else runs meanwhile.
 */
export function transaction<Result>(body: () => Result): Result {
  if (pendingEffects) return joinTransaction(body, pendingEffects);

  const effects: Effect[] = [];
  pendingEffects = effects;
  let result: Result;
  try {
    result = inTransaction.immediate(body) as Result;
  } finally {
    pendingEffects = undefined;
  }
  for (const effect of effects) run(effect);
  return result;
}

/**
 * Runs an effect, such as printing a ticket, after the current transaction is committed. If the transaction is rolled
 * back, the effect doesn't run. Without a transaction, it runs at once.
 */
export function afterCommit(effect: Effect): void {
  if (pendingEffects) pendingEffects.push(effect);
  else run(effect);
}

/**
 * Runs the body as part of the caller's transaction. If it throws and the caller catches that, only this part is rolled
 * back, and its effects are dropped.
 */
function joinTransaction<Result>(body: () => Result, effects: Effect[]): Result {
  const before = effects.length;
  try {
    return inTransaction(body) as Result;
  } catch (error) {
    effects.length = before;
    throw error;
  }
}

function run(effect: Effect): void {
  try {
    effect();
  } catch (error) {
    console.error('[DB] Falha após gravar:', error);
  }
}
