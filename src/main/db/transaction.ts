import { sqlite } from './connection';

type Effect = () => void;

let pendingEffects: Effect[] | undefined;

/** Made once: a new one costs more than the statements that it runs. */
const inTransaction = sqlite.transaction((body: () => unknown) => body());

/**
 * Everything that the body writes through `db`, in whatever service, is kept together or not at all. A service that
 * opens a transaction of its own joins its caller's. The body is synchronous: nothing else runs meanwhile.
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
 * What the world is told once the data is kept: notices, prints, pushes. Inside a transaction it waits for the commit
 * and is forgotten with a rollback; outside it runs at once. Its failure is logged and undoes nothing.
 */
export function afterCommit(effect: Effect): void {
  if (pendingEffects) pendingEffects.push(effect);
  else run(effect);
}

/** A failure that the caller catches undoes this part alone, with what it wanted to tell. */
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
