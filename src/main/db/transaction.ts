import { sqlite } from './connection';

type Effect = () => void;

let pendingEffects: Effect[] | undefined;

/** Created once, because creating it takes longer than running a typical statement. */
const inTransaction = sqlite.transaction((body: () => unknown) => body());

/** A transaction inside another one joins it. The body must be synchronous, so that nothing else runs meanwhile. */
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
 * Runs an effect, such as printing a ticket, once the open transaction commits, and never if it rolls back. Without a
 * transaction, runs it immediately.
 */
export function afterCommit(effect: Effect): void {
  if (pendingEffects) pendingEffects.push(effect);
  else run(effect);
}

/**
 * Runs `body` as part of the transaction that is already open. If it throws, only its own changes and effects are
 * dropped.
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
