import { announce } from '@main/events';
import { decrypt } from '@main/utils/crypto';
import type { IFoodStatus } from '@shared/channels/ifood';
import { z } from 'zod';

import { centralServer } from '../cloud/central-server';
import { loggerService } from '../logger.service';
import { CloudCopy } from '../marketplaces/cloud-copy';
import { getServerToken } from '../marketplaces/cloud-token';
import { text } from '../marketplaces/fields';
import { Integration, type IntegrationRecord, type Renewal } from '../marketplaces/integration';
import { reportIfServedElsewhere } from '../marketplaces/keeper';

const CALL_LIMIT_MS = 15_000;
const TOKEN_LASTS_S = 3600;

export const tokenReply = z.object({
  success: z.literal(true),
  accessToken: z.string().min(1),
  refreshToken: z.string().nullish(),
  expiresIn: z.coerce.number().nullish().catch(null),
});

const copiedSession = z.object({
  success: z.literal(true),
  found: z.literal(true),
  accessToken: z.string().min(1),
  refreshToken: z.string().nullish(),
  tokenExpiresAt: z.string().nullish(),
  merchantId: z.string().nullish(),
  status: z.string().nullish(),
  settings: z.unknown(),
  keeper: text,
});
export type CopiedSession = z.output<typeof copiedSession>;

export const cloudCopy = new CloudCopy('/api/ifood/merchant-tokens');

/** The pairing with the restaurant's store at iFood: the store's id, tokens and settings. */
export const ifood = new Integration({
  provider: 'ifood',
  renew,
  onChange: () => announce('ifood:statusChanged', getStatus()),
  // Send the new tokens to the central server too, because the renewal has made its copy of the old tokens invalid.
  onRenewed: () => void copySession(),
  onRefused: (reason) => loggerService.warn('IFood', `Refresh token inválido. Desconectando integração. (${reason})`),
});

export const getIntegration = (): IntegrationRecord | undefined => ifood.get();

/** Resolves to the token that requests to iFood need, renewed if it expires soon. Null if there is no valid one. */
export const ensureValidToken = (): Promise<string | null> => ifood.ensureValidToken();

export function getStatus(): Omit<IFoodStatus, 'lastPollSuccess'> {
  const record = getIntegration();
  const hasToken = Boolean(record?.accessToken);
  return {
    connected: hasToken && record?.status === 'active',
    pendingMerchant: hasToken && record?.status === 'pending_merchant',
    pairedElsewhere: ifood.isElsewhere,
    merchantId: record?.merchantId || null,
    lastSyncAt: record?.lastSyncAt || null,
    // Until the pairing has a token, the record's settings only hold temporary data, so they aren't returned.
    settings: hasToken ? ifood.getSettings(record) : {},
  };
}

export const expiryAfter = (seconds: number | null | undefined): string =>
  new Date(centralServer.clock.now() + (seconds || TOKEN_LASTS_S) * 1000).toISOString();

function renew({ refreshToken }: IntegrationRecord): Promise<Renewal> | undefined {
  return refreshToken ? askForToken(decrypt(refreshToken)) : undefined;
}

async function askForToken(refreshToken: string): Promise<Renewal> {
  const answer = await centralServer.post('/api/ifood/refresh', {
    body: { refreshToken },
    token: getServerToken(),
    timeoutMs: CALL_LIMIT_MS,
    reply: tokenReply,
  });
  if (answer.kind === 'accepted') {
    const { accessToken, refreshToken: next, expiresIn } = answer.reply;
    return { kind: 'renewed', accessToken, refreshToken: next, expiresAt: expiryAfter(expiresIn) };
  }
  // The central server reports iFood's refusal as an error 500 with "401" in its text.
  const refusedByIfood = answer.kind === 'unanswered' && answer.status === 500 && /401/.test(answer.error);
  const refused = answer.kind === 'refused' && answer.status === 401 && !(await cloudCopy.mayAccountBeRefused());
  if (!refusedByIfood && !refused) return { kind: 'failed' };
  // Each refresh token works only once. After a backup was restored, this computer's may be used up, so try the central
  // server's copy.
  const copy = await readCopy();
  if (!reportIfServedElsewhere(store, copy) && copy?.refreshToken && copy.refreshToken !== refreshToken) {
    return askForToken(copy.refreshToken);
  }
  return { kind: 'refused', reason: answer.error ?? '401' };
}

export const readCopy = (): Promise<CopiedSession | undefined> => cloudCopy.read(copiedSession);

export const store = { name: 'iFood', integration: ifood, cloudCopy, readCopy, registerThisComputer: copySession };

/** Copies the store's tokens and settings to the central server, from which a new installation restores them. */
export async function copySession(): Promise<void> {
  const record = getIntegration();
  if (!record?.accessToken || !record.merchantId) return;
  await cloudCopy.write({
    merchantId: record.merchantId,
    accessToken: decrypt(record.accessToken),
    refreshToken: record.refreshToken ? decrypt(record.refreshToken) : null,
    tokenExpiresAt: record.tokenExpiresAt,
    status: record.status,
    settings: record.settings,
  });
}
