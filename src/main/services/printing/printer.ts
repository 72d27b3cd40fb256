import { setTimeout as sleep } from 'node:timers/promises';

import { loggerService } from '@main/services/logger.service';
import { messageOf, Refusal } from '@main/utils/errors';
import { TaskQueue } from '@main/utils/task-queue';

/** An open connection to one printer, either through a serial port or through Windows. */
export interface PrinterLink {
  readonly isOpen: boolean;
  /** Resolves when the printer has received all bytes. Rejects if that fails or takes too long. */
  send(bytes: Uint8Array): Promise<void>;
  /** Closes the connection and discards bytes that haven't been sent yet. */
  close(): Promise<void>;
}

export interface PrinterAddress {
  portPath: string;
  baudRate: number;
}

/** Opens a connection to a printer. Rejects if the printer can't be found. */
export type OpenLink = (address: PrinterAddress) => Promise<PrinterLink>;

/** The code of an error that occurred before anything was printed. A retry can't print the document twice. */
export const NOT_PRINTED = 'not_printed';

/** Called right before a job prints, when the printer is connected. If it returns false, the job is skipped. */
export type BeforePrint = () => boolean;

interface PrinterOptions {
  /** The printer's name in the log. */
  name: string;
  notConnected: string;
  openLink: OpenLink;
  /** How long to wait after each job, so that the printer can finish and cut the paper. */
  pauseMs: number;
}

/** One printer and its queue. A failed job isn't retried here: the caller decides whether to print it again. */
export class Printer {
  private readonly options: PrinterOptions;
  private address: PrinterAddress | undefined;
  private link: PrinterLink | undefined;
  private lastJob: Promise<unknown> = Promise.resolve();
  /** Lets only one task at a time open or close the connection, because a port can't be opened twice. */
  private readonly changes = new TaskQueue();

  constructor(options: PrinterOptions) {
    this.options = options;
  }

  get isConnected(): boolean {
    return this.link?.isOpen ?? false;
  }

  connect(address: PrinterAddress): Promise<boolean> {
    return this.changes.run(async () => {
      await this.closeLink();
      this.address = address;
      await this.openLink();
      return this.isConnected;
    });
  }

  disconnect(): Promise<void> {
    return this.changes.run(async () => {
      this.address = undefined;
      await this.closeLink();
    });
  }

  /** Adds a job to the queue, and resolves when the job is done. Rejects if it can't be printed. */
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

  async whenIdle(): Promise<void> {
    const { lastJob } = this;
    await lastJob.catch(() => {});
    if (this.lastJob !== lastJob) await this.whenIdle();
  }

  private async send(bytes: Uint8Array, beforePrint: BeforePrint): Promise<void> {
    if (!this.isConnected) await this.changes.run(() => this.openLink());
    const { link } = this;
    if (!link) throw new Refusal(this.options.notConnected, { code: NOT_PRINTED });
    if (!beforePrint()) return;
    try {
      await link.send(bytes);
    } catch (error) {
      // Close the connection to discard the rest of this job. Otherwise the rest would print before the next receipt.
      await this.changes.run(async () => {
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
