import { AsyncLocalStorage } from 'node:async_hooks';
import { setTimeout as sleep } from 'node:timers/promises';

import { Turns } from '@main/utils/turns';

import { isRefusal, Refusal } from '../../utils/errors';
import { loggerService } from '../logger.service';

const callerAddress = new AsyncLocalStorage<string>();

/**
 * Names who asks, for all that `answer` sets off. The network's server does it; whoever isn't named is a window here.
 */
export const askedFrom = <Answer>(address: string, answer: () => Answer): Answer => callerAddress.run(address, answer);

const WINDOW = 'janela';
/** Everybody mistypes; a wait comes with the next one, and doubles. */
const FREE_MISTAKES = 5;
/** Whoever stands at the counter has a queue before them; a script on the network has all night. */
const LONGEST_WAIT_MS = { window: 4000, network: 5 * 60_000 };
/** One mistake after the other: a terminal that many use all evening mustn't end up with a thief's wait. */
const FORGOTTEN_AFTER_MS = 5 * 60_000;
const MOST_AT_ONCE = 3;

/** Times are counted from the program's start: a clock that is put right locks nobody out. */
interface Caller {
  mayTryAt: number;
  /** When the last mistake is forgotten. Each one puts it off. */
  innocentAt: number;
  checksAtOnce: number;
}

/**
 * Stands before every check of a PIN or a password: each wrong guess makes its caller wait longer for the next one. A
 * right one forgives nothing, or a waiter's own PIN would buy more guesses at the manager's.
 */
export class GuessGuard {
  private readonly callers = new Map<string, Caller>();
  /** Hashing is slow on purpose. Windows don't line up behind the network. */
  private readonly lines = new Turns();

  /** A refusal by `check` is a wrong guess. `asksOutside`: it may take long, and nobody waits for it. */
  async attempt<Answer>(check: () => Promise<Answer>, { asksOutside = false } = {}): Promise<Answer> {
    const address = callerAddress.getStore();
    const place = address === undefined ? 'window' : 'network';
    const caller = this.find(address ?? WINDOW);
    if (caller.checksAtOnce >= MOST_AT_ONCE) throw new Refusal('Aguarde a conferência anterior e tente de novo.');

    caller.checksAtOnce += 1;
    const checkInTurn = async () => {
      const wait = caller.mayTryAt - performance.now();
      if (wait > 0 && place === 'network') throw tooManyGuesses(wait);
      // At the counter the check itself waits: the right PIN is never refused.
      if (wait > 0) await sleep(wait);
      try {
        return await check();
      } catch (error) {
        if (isRefusal(error)) countMistake(caller, address ?? WINDOW, LONGEST_WAIT_MS[place]);
        throw error;
      }
    };
    try {
      return await (asksOutside ? checkInTurn() : this.lines.take(checkInTurn, place));
    } finally {
      caller.checksAtOnce -= 1;
    }
  }

  private find(address: string): Caller {
    for (const [known, { innocentAt, checksAtOnce }] of this.callers) {
      if (checksAtOnce === 0 && performance.now() > innocentAt) this.callers.delete(known);
    }
    const caller = this.callers.get(address) ?? { mayTryAt: 0, innocentAt: 0, checksAtOnce: 0 };
    this.callers.set(address, caller);
    return caller;
  }
}

function countMistake(caller: Caller, address: string, longestWait: number): void {
  const now = Math.ceil(performance.now()); // fractions would add up to one more mistake
  caller.innocentAt = Math.max(caller.innocentAt, now) + FORGOTTEN_AFTER_MS;
  const mistakes = Math.ceil((caller.innocentAt - now) / FORGOTTEN_AFTER_MS);
  if (mistakes >= FREE_MISTAKES) {
    caller.mayTryAt = now + Math.min(1000 * 2 ** (mistakes - FREE_MISTAKES), longestWait);
  }
  if (mistakes > FREE_MISTAKES) {
    loggerService.warn('Auth', `${mistakes} PINs ou senhas errados em pouco tempo de: ${address}`);
  }
}

function tooManyGuesses(waitMs: number): Refusal {
  const seconds = Math.ceil(waitMs / 1000);
  const wait = seconds < 60 ? `${seconds} s` : `${Math.ceil(seconds / 60)} min`;
  return new Refusal(`Muitas tentativas erradas. Aguarde ${wait} e tente de novo.`);
}

export const guessGuard = new GuessGuard();
