import { readSetting, writeSetting } from '@main/db/settings';
import { repeat } from '@main/utils/repeat';
import { z } from 'zod';

import { centralServer, wasReceived } from '../cloud/central-server';
import { loggerService } from '../logger.service';
import { getServerToken } from './cloud-token';
import { makeMark } from './keeper';

/** The program's start waits for it. */
const CALL_LIMIT_MS = 8000;
const TRY_AGAIN_EVERY_MS = 5 * 60_000;

/**
 * What the central server keeps of a paired store, so that a new computer needs no new pairing. What was to be removed
 * from there is never read again: a store that somebody disconnected would come back.
 */
export class CloudCopy {
  private readonly path: string;
  private stopTrying: (() => void) | undefined;
  private removal: Promise<boolean> | undefined;
  private writing = Promise.resolve();
  /** Whether what this computer wrote last has arrived; undefined while it has written nothing. */
  hasArrived: boolean | undefined;
  /** Whether the server gave no answer when it was last asked what it keeps. */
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

  /** Nobody waits for it, and the next one brings what this one couldn't. */
  write(body: object): Promise<void> {
    this.cancelRemoval();
    return (this.writing = this.writing.then(() => this.put(body)));
  }

  private async put(body: object): Promise<void> {
    await this.removal;
    this.hasArrived = false;
    try {
      const call = {
        body: { ...body, keeper: makeMark() },
        token: getServerToken(),
        timeoutMs: CALL_LIMIT_MS,
        reply: z.unknown(),
      };
      this.hasArrived = wasReceived(await centralServer.call('PUT', this.path, call));
    } catch (error) {
      loggerService.warn('Marketplaces', 'A cópia da integração não pôde ser guardada na nuvem', error);
    }
  }

  /** Joins the transaction that removes the store here. */
  noteRemoval(): void {
    writeSetting('marketplace_removals', [...new Set([...readSetting('marketplace_removals'), this.path])]);
  }

  /** Goes on trying until the server has done it. Before a store is paired anew, the end of the old one is waited for. */
  async tryRemoval(): Promise<void> {
    if (!this.isToBeRemoved()) return this.cancelRemoval();
    this.stopTrying ??= repeat('remoção de integrações na nuvem', TRY_AGAIN_EVERY_MS, () => this.tryRemoval());
    this.removal ??= this.deleteFromServer().finally(() => (this.removal = undefined));
    if (await this.removal) this.cancelRemoval();
  }

  /** What the server keeps now is wanted. */
  cancelRemoval(): void {
    this.stopTrying?.();
    this.stopTrying = undefined;
    if (!this.isToBeRemoved()) return;
    writeSetting(
      'marketplace_removals',
      readSetting('marketplace_removals').filter((path) => path !== this.path),
    );
  }

  /**
   * An expired sign-in at the central server says nothing of the store: only a call that needs no marketplace tells the
   * two apart.
   */
  async isAccountRefused(): Promise<boolean> {
    const call = { token: getServerToken(), timeoutMs: CALL_LIMIT_MS, reply: z.unknown() };
    const answer = await centralServer.call('GET', this.path, call);
    return answer.kind === 'unanswered' || (answer.kind === 'refused' && answer.status === 401);
  }

  private async deleteFromServer(): Promise<boolean> {
    try {
      const call = { token: getServerToken(), timeoutMs: CALL_LIMIT_MS, reply: z.unknown() };
      const answer = await centralServer.call('DELETE', this.path, call);
      return wasReceived(answer) || (answer.kind === 'refused' && answer.status === 404);
    } catch (error) {
      loggerService.warn('Marketplaces', 'A cópia da integração continua na nuvem', error);
      return false;
    }
  }

  private isToBeRemoved(): boolean {
    return readSetting('marketplace_removals').includes(this.path);
  }
}
