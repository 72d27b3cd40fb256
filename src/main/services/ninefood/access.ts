/*
 * Connects the shared integration code with 99Food: it supplies the renewal of the store's token,
 * the status shown to the app and the copy kept on the central server. Tokens are requested from
 * the central server, not from 99Food directly. The integration calls `renew` and acts on its
 * result, and calls `announceStatus` on changes.
 */
import { announce } from '@main/events';
import type { NineFoodSettings, NineFoodStatus } from '@shared/channels/ninefood';
import { isRecord } from '@shared/utils/json';
import { z } from 'zod';

import { centralServer } from '../cloud/central-server';
import { loggerService } from '../logger.service';
import { CloudCopy } from '../marketplaces/cloud-copy';
import { getServerToken } from '../marketplaces/cloud-token';
import { text } from '../marketplaces/fields';
import { Integration, type IntegrationRecord, type Renewal } from '../marketplaces/integration';
import { findQueuedMatch } from '../sync/queued-changes';

const CALL_LIMIT_MS = 15_000;

/**
 * A reply without `success: true` or with an empty token doesn't match, so it can't pass as a
 * renewal.
 */
export const tokenReply = z.object({
  success: z.literal(true),
  authToken: z.string().min(1),
  tokenExpiresAt: text,
  expiresAt: text,
  shopId: text,
  appShopId: text,
  shopName: text,
});

/**
 * The central server's copy of the pairing with 99Food, including the store's token, so that another computer can take
 * over.
 */
export const cloudCopy = new CloudCopy('/api/99food/merchant-tokens');

/**
 * Adds to the token reply what the copy knows about the pairing; it matches only if a store was
 * found.
 */
const copiedStore = tokenReply.extend({ found: z.literal(true), status: text, keeper: text });
export type CopiedStore = z.output<typeof copiedStore>;

/** The pairing with the restaurant's store at 99Food: the store's id, tokens and settings. */
export const ninefood = new Integration({
  provider: 'ninefood',
  renew,
  onChange: announceStatus,
  onRefused: (reason) =>
    loggerService.warn(
      '99Food',
      `Autorização da loja expirada ou não encontrada na 99Food (${reason}). Desconectando integração.`,
    ),
});

export const store = {
  name: '99Food',
  integration: ninefood,
  cloudCopy,
  readCopy: () => cloudCopy.read(copiedStore),
  registerThisComputer: () => cloudCopy.write({}),
};

/**
 * Callers that already hold the record pass it in, which saves reading it again.
 */
export const getSettings = (record = ninefood.get()): NineFoodSettings =>
  ninefood.getSettings(record) as NineFoodSettings;

export function announceStatus(): void {
  announce('99food:statusChanged', getStatus());
}

/**
 * Reads the record once, so that all fields taken from it describe the same state. Empty texts
 * become null, and both shop ids fall back to the merchant id if the settings have none.
 */
export function getStatus(): Omit<NineFoodStatus, 'lastPollSuccess'> {
  const record = ninefood.get();
  const settings = getSettings(record);
  return {
    connected: ninefood.isActive(record),
    pairedElsewhere: ninefood.isElsewhere,
    merchantId: record?.merchantId || null,
    shopId: text.parse(settings.shopId) || record?.merchantId || null,
    appShopId: text.parse(settings.appShopId) || record?.merchantId || null,
    shopName: text.parse(settings.shopName) || null,
    lastSyncAt: record?.lastSyncAt || null,
    isUndecided: findQueuedMatch('ninefood')?.status === 'undecided',
    settings,
  };
}

/** 99Food's error numbers for an unknown or expired token. */
export const UNKNOWN_TOKEN = new Set<unknown>([10_101, 10_102]);

/**
 * Tells a refusal, which ends the pairing, from a mere failure, which doesn't prove that the
 * store's authorisation is gone.
 */
async function renew(record: IntegrationRecord): Promise<Renewal> {
  const answer = await centralServer.post('/api/99food/token', {
    body: { appShopId: record.merchantId, refresh: true },
    token: getServerToken(),
    timeoutMs: CALL_LIMIT_MS,
    reply: tokenReply,
  });
  if (answer.kind === 'accepted') {
    const { authToken, tokenExpiresAt } = answer.reply;
    // Without an expiry time in the reply, an empty text is passed on.
    return { kind: 'renewed', accessToken: authToken, expiresAt: tokenExpiresAt ?? '' };
  }
  const errno = isRecord(answer.answer) ? answer.answer.errno : undefined;
  // The set holds numbers, so an `errno` sent as text wouldn't match.
  if (UNKNOWN_TOKEN.has(errno)) return { kind: 'refused', reason: `errno: ${String(errno)}` };
  // A 401 may also concern the account on the central server, not the store. It counts as a
  // refusal only once that is ruled out, and the extra check runs for a 401 alone.
  const isRefused = answer.kind === 'refused' && answer.status === 401 && !(await cloudCopy.mayAccountBeRefused());
  return isRefused ? { kind: 'refused', reason: '401' } : { kind: 'failed' };
}
