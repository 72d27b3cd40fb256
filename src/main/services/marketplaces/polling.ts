import { announce } from '@main/events';
import { repeat } from '@main/utils/repeat';

import { loggerService } from '../logger.service';

interface PollingOptions {
  /** What is fetched, in Portuguese. It appears in the log. */
  what: string;
  everyMs: number;
  /**
   * Fetches and handles new events once. Resolves to true if nothing failed, and to undefined if no request was made.
   */
  pass: () => Promise<boolean | undefined>;
  channel: 'ifood' | '99food';
  /** Returns the store's status without `lastPollSuccess`, which `Polling` adds. */
  getStatus: () => object;
}

/** Staff see an alarm only after a minute of failures. Shorter interruptions end by themselves. */
const FAILING_BEFORE_ALARM_MS = 60_000;

/** Fetches a marketplace's new events at an interval, but never twice at the same time. */
export class Polling {
  private readonly options: PollingOptions;
  private stopTimer: (() => void) | undefined;
  private running: Promise<void> | undefined;
  private failures = 0;
  private failingSince = new Date();

  constructor(options: PollingOptions) {
    this.options = options;
  }

  get lastPollSuccess(): boolean {
    return this.failures === 0;
  }

  start(): void {
    this.stopTimer?.();
    const { what, everyMs } = this.options;
    this.stopTimer = repeat(what, everyMs, () => this.poll());
    void this.poll();
  }

  /**
   * Stops the timer, but doesn't abort a running request. Earlier failures are forgotten, so that the screens no longer
   * show a connection error.
   */
  stop(): void {
    this.stopTimer?.();
    this.stopTimer = undefined;
    this.noteResult(true);
  }

  poll(): Promise<void> {
    return (this.running ??= this.pass().finally(() => (this.running = undefined)));
  }

  private async pass(): Promise<void> {
    const { what, pass } = this.options;
    const hasSucceeded = await pass().catch((error: unknown) => {
      loggerService.error('Marketplaces', `Erro na busca de ${what}`, error);
      return false;
    });
    if (hasSucceeded !== undefined && this.stopTimer) this.noteResult(hasSucceeded);
  }

  private noteResult(hasSucceeded: boolean): void {
    if (hasSucceeded && this.failures === 0) return;
    if (this.failures === 0) this.failingSince = new Date();
    this.failures = hasSucceeded ? 0 : this.failures + 1;
    this.announceConnection();
  }

  private announceConnection(): void {
    const { channel, everyMs, getStatus } = this.options;
    const since = this.failingSince.toISOString();
    if (this.failures === 0) announce(`${channel}:pollingSuccess`, null);
    if ((this.failures - 1) * everyMs >= FAILING_BEFORE_ALARM_MS) announce(`${channel}:connectionError`, { since });
    if (this.failures <= 1)
      announce(`${channel}:statusChanged`, { ...getStatus(), lastPollSuccess: this.failures === 0 });
  }
}
