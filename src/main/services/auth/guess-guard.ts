import { AsyncLocalStorage } from 'node:async_hooks';
import { setTimeout as sleep } from 'node:timers/promises';

import { TaskQueue } from '@main/utils/task-queue';

import { isRefusal, Refusal } from '../../utils/errors';
import { loggerService } from '../logger.service';

const callerAddress = new AsyncLocalStorage<string>();

/** Runs a request from the network. Its wrong PINs and passwords are counted for this IP address. */
export const runForAddress = <Answer>(address: string, answer: () => Answer): Answer =>
  callerAddress.run(address, answer);

const WINDOW = 'janela';
/** After this many wrong PINs or passwords, the next check must wait. Each further mistake doubles the wait. */
const FREE_MISTAKES = 5;
/** `window` is this computer's own window. Its wait is short, because customers may be standing at the counter. */
const LONGEST_WAIT_MS = { window: 4000, network: 5 * 60_000 };
/** One mistake is forgotten every 5 minutes. Otherwise, a busy register would reach the longest wait in an evening. */
const FORGOTTEN_AFTER_MS = 5 * 60_000;
const MOST_AT_ONCE = 3;

interface Caller {
  mayTryAt: number;
  /** The time when all mistakes are forgotten. Each new mistake adds 5 minutes. */
  forgottenAt: number;
  checksAtOnce: number;
}

/** After several wrong PINs or passwords, each further check must wait longer. */
export class GuessGuard {
  private readonly callers = new Map<string, Caller>();
  private readonly queues = new TaskQueue();

  async attempt<Answer>(check: () => Promise<Answer>, { waitsForServer = false } = {}): Promise<Answer> {
    const address = callerAddress.getStore();
    const place = address === undefined ? 'window' : 'network';
    const caller = this.find(address ?? WINDOW);
    if (caller.checksAtOnce >= MOST_AT_ONCE)
      throw new Refusal('Outro PIN ou senha ainda está sendo verificado. Aguarde um momento e tente de novo.');

    caller.checksAtOnce += 1;
    const checkInTurn = async () => {
      const wait = caller.mayTryAt - performance.now();
      if (wait > 0 && place === 'network') throw tooManyGuesses(wait);
      if (wait > 0) await sleep(wait);
      try {
        return await check();
      } catch (error) {
        if (isRefusal(error)) countMistake(caller, address ?? WINDOW, LONGEST_WAIT_MS[place]);
        throw error;
      }
    };
    try {
      return await (waitsForServer ? checkInTurn() : this.queues.run(checkInTurn, place));
    } finally {
      caller.checksAtOnce -= 1;
    }
  }

  private find(address: string): Caller {
    for (const [known, { forgottenAt, checksAtOnce }] of this.callers) {
      if (checksAtOnce === 0 && performance.now() > forgottenAt) this.callers.delete(known);
    }
    const caller = this.callers.get(address) ?? { mayTryAt: 0, forgottenAt: 0, checksAtOnce: 0 };
    this.callers.set(address, caller);
    return caller;
  }
}

function countMistake(caller: Caller, address: string, longestWait: number): void {
  // Whole milliseconds keep the sums below exact. A tiny rounding error would make `Math.ceil` count one mistake too
  // many.
  const now = Math.ceil(performance.now());
  caller.forgottenAt = Math.max(caller.forgottenAt, now) + FORGOTTEN_AFTER_MS;
  const mistakes = Math.ceil((caller.forgottenAt - now) / FORGOTTEN_AFTER_MS);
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
