import { readSetting, writeSetting } from '@main/db/settings';
import { repeat } from '@main/utils/repeat';
import { z } from 'zod';

import { centralServer, hasSuccessStatus } from '../cloud/central-server';
import { loggerService } from '../logger.service';
import { getServerToken } from './cloud-token';
import { identifyThisComputer } from './keeper';

/**
 * The timeout of a request to the central server. It is short, because the program waits for a response at its start.
 */
const CALL_LIMIT_MS = 8000;
const TRY_AGAIN_EVERY_MS = 5 * 60_000;

/** Keeps a store's tokens and settings at the central server, so that a new computer can use them. */
export class CloudCopy {
  private readonly path: string;
  private stopTrying: (() => void) | undefined;
  private removal: Promise<boolean> | undefined;
  private writing = Promise.resolve();
  /** Whether the server has received the data that this computer sent last. Undefined if it hasn't sent any yet. */
  hasArrived: boolean | undefined;
  /** True if the server didn't answer the last request for the store's data. */
  isUnanswered = false;

  constructor(path: string) {
    this.path = path;
  }

  async read<Copy>(copy: z.ZodType<Copy>): Promise<Copy | undefined> {
    if (this.isToBeRemoved()) {
      await this.tryRemoval();
      return undefined;
    }
    await this.writing;
    const answer = await centralServer.call('GET', this.path, {
      token: getServerToken(),
      timeoutMs: CALL_LIMIT_MS,
      reply: copy,
    });
    this.isUnanswered = answer.kind === 'unanswered';
    return answer.kind === 'accepted' ? answer.reply : undefined;
  }

  /**
   * Sends `body`, such as iFood's tokens and settings, to the central server. A failure is only logged, because the
   * next call sends current data anyway.
   */
  write(body: object): Promise<void> {
    this.cancelRemoval();
    return (this.writing = this.writing.then(() => this.put(body)));
  }

  private async put(body: object): Promise<void> {
    // Wait until a running deletion has ended. Otherwise, it could also delete the new data.
    await this.removal;
    this.hasArrived = false;
    try {
      const call = {
        body: { ...body, keeper: identifyThisComputer() },
        token: getServerToken(),
        timeoutMs: CALL_LIMIT_MS,
        reply: z.unknown(),
      };
      this.hasArrived = hasSuccessStatus(await centralServer.call('PUT', this.path, call));
    } catch (error) {
      loggerService.warn('Marketplaces', 'A cópia da integração não pôde ser guardada na nuvem', error);
    }
  }

  /**
   * Remembers that the store's data must be deleted from the server. Call it in the transaction that removes the store,
   * so that neither happens alone.
   */
  noteRemoval(): void {
    writeSetting('marketplace_removals', [...new Set([...readSetting('marketplace_removals'), this.path])]);
  }

  async tryRemoval(): Promise<void> {
    if (!this.isToBeRemoved()) return this.cancelRemoval();
    this.stopTrying ??= repeat('remoção de integrações na nuvem', TRY_AGAIN_EVERY_MS, () => this.tryRemoval());
    this.removal ??= this.deleteFromServer().finally(() => (this.removal = undefined));
    if (await this.removal) this.cancelRemoval();
  }

  /**
   * Stops trying to delete the store's data from the server, because it is already deleted or staff have paired the
   * store again.
   */
  cancelRemoval(): void {
    this.stopTrying?.();
    this.stopTrying = undefined;
    if (!this.isToBeRemoved()) return;
    writeSetting(
      'marketplace_removals',
      readSetting('marketplace_removals').filter((path) => path !== this.path),
    );
  }

  async mayAccountBeRefused(): Promise<boolean> {
    const call = { token: getServerToken(), timeoutMs: CALL_LIMIT_MS, reply: z.unknown() };
    const answer = await centralServer.call('GET', this.path, call);
    return answer.kind === 'unanswered' || (answer.kind === 'refused' && answer.status === 401);
  }

  private async deleteFromServer(): Promise<boolean> {
    try {
      const call = { token: getServerToken(), timeoutMs: CALL_LIMIT_MS, reply: z.unknown() };
      const answer = await centralServer.call('DELETE', this.path, call);
      return hasSuccessStatus(answer) || (answer.kind === 'refused' && answer.status === 404);
    } catch (error) {
      loggerService.warn('Marketplaces', 'A cópia da integração continua na nuvem', error);
      return false;
    }
  }

  private isToBeRemoved(): boolean {
    return readSetting('marketplace_removals').includes(this.path);
  }
}
