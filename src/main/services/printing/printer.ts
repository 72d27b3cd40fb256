import { setTimeout as sleep } from 'node:timers/promises';

import { loggerService } from '@main/services/logger.service';
import { messageOf, Refusal } from '@main/utils/errors';
import { Turns } from '@main/utils/turns';

/** The way to one printer. */
export interface PrinterLink {
  readonly isOpen: boolean;
  /** Ends when the printer has the bytes, or fails; it never waits for ever. */
  send(bytes: Uint8Array): Promise<void>;
  /** What wasn't sent yet is forgotten. */
  close(): Promise<void>;
}

export interface PrinterAddress {
  portPath: string;
  baudRate: number;
}

/** Fails when the printer isn't there. */
export type OpenLink = (address: PrinterAddress) => Promise<PrinterLink>;

/** The code of a refusal after which nothing of the paper can have come out. */
export const NOT_PRINTED = 'not_printed';

/** Asked when the printer is there and the paper's turn has come. Where the answer is false, it isn't printed. */
export type BeforePrint = () => boolean;

interface PrinterOptions {
  /** Begins the log's lines. */
  name: string;
  notConnected: string;
  openLink: OpenLink;
  /** What the printer needs to finish and cut before the next job. */
  pauseMs: number;
}

/**
 * One printer and its queue: jobs print in the order in which they came, each of them once. A job that fails is its
 * caller's to repeat. The next one runs all the same, and looks for the printer again if it had gone.
 */
export class Printer {
  private readonly options: PrinterOptions;
  private address: PrinterAddress | undefined;
  private link: PrinterLink | undefined;
  private lastJob: Promise<unknown> = Promise.resolve();
  /** A port can't be opened twice: the settings, a start and a waiting job take turns. */
  private readonly changes = new Turns();

  constructor(options: PrinterOptions) {
    this.options = options;
  }

  get isConnected(): boolean {
    return this.link?.isOpen ?? false;
  }

  /** Leaves the printer it had for another, and answers whether that one is there. */
  connect(address: PrinterAddress): Promise<boolean> {
    return this.changes.take(async () => {
      await this.closeLink();
      this.address = address;
      await this.openLink();
      return this.isConnected;
    });
  }

  disconnect(): Promise<void> {
    return this.changes.take(async () => {
      this.address = undefined;
      await this.closeLink();
    });
  }

  /** Ends when the job has printed. */
  async print(bytes: Uint8Array, beforePrint: BeforePrint = () => true): Promise<void> {
    const { name, notConnected } = this.options;
    if (!this.address) throw new Refusal(notConnected, { code: NOT_PRINTED });
    const tag = `[${name}#${Math.random().toString(36).slice(2, 7)}]`;
    loggerService.info('PrinterService', `${tag} Na fila: ${bytes.length} bytes`);

    const previous = this.lastJob;
    const job = (async () => {
      try {
        await previous;
      } catch (error) {
        loggerService.warn('PrinterService', `${tag} Erro no job anterior ignorado para nao travar a fila.`, {
          error: messageOf(error),
        });
      }
      await this.send(bytes, beforePrint);
      loggerService.info('PrinterService', `${tag} Impresso`);
    })();
    this.lastJob = job;
    await job;
  }

  /** Ends when nothing is printing or waits to. */
  async whenIdle(): Promise<void> {
    const { lastJob } = this;
    await lastJob.catch(() => {});
    if (this.lastJob !== lastJob) await this.whenIdle();
  }

  private async send(bytes: Uint8Array, beforePrint: BeforePrint): Promise<void> {
    if (!this.isConnected) await this.changes.take(() => this.openLink());
    const { link } = this;
    if (!link) throw new Refusal(this.options.notConnected, { code: NOT_PRINTED });
    if (!beforePrint()) return;
    try {
      await link.send(bytes);
    } catch (error) {
      // Half a receipt may still wait in the port: it must not come out in front of the next one.
      await this.changes.take(async () => {
        if (this.link === link) await this.closeLink();
      });
      throw error;
    }
    await sleep(this.options.pauseMs);
  }

  private async openLink(): Promise<void> {
    if (this.isConnected || !this.address) return;
    this.link = undefined;
    try {
      this.link = await this.options.openLink(this.address);
    } catch (error) {
      const { portPath } = this.address;
      loggerService.warn('PrinterService', `[${this.options.name}] ${portPath}: ${messageOf(error)}`);
    }
  }

  private async closeLink(): Promise<void> {
    const { link } = this;
    this.link = undefined;
    await link?.close();
  }
}
