/*
 * Connects this computer to an iFood store, with the central server as go-between for codes and
 * tokens. The `integrations` row carries the progress: `generateUserCode` adds it as
 * `pending_auth`, `authenticate` replaces it with tokens as `pending_merchant`, and
 * `selectMerchant` makes it `active`. The other way in is the session copied to the cloud, which
 * `lookForStore` and `takeOver` hand to `restoreSession`. Both ways prepare the dishes for the
 * store first and end in `startServing`, which begins fetching orders.
 */
import { db, transaction } from '@main/db';
import { readSetting } from '@main/db/settings';
import { Refusal } from '@main/utils/errors';
import type { IFoodMerchant } from '@shared/channels/ifood';
import { integrations } from '@shared/db/schema';
import type { IntegrationSettings } from '@shared/schemas/integrations';
import { isRecord, parseJson, recordsOf } from '@shared/utils/json';
import { and, eq } from 'drizzle-orm';
import { z } from 'zod';

import { replyOrRefuse, centralServer } from '../cloud/central-server';
import { loggerService } from '../logger.service';
import { addFormerPrices } from '../marketplaces/catalogue/former-prices';
import { IFOOD } from '../marketplaces/catalogue/marketplaces';
import { getServerToken } from '../marketplaces/cloud-token';
import { encryptTokens, type Tokens } from '../marketplaces/integration';
import { reportIfServedElsewhere, readToTakeOver, watchKeeper } from '../marketplaces/keeper';
import { welcomeStore } from '../marketplaces/welcome';
import {
  type CopiedSession,
  cloudCopy,
  copySession,
  expiryAfter,
  getIntegration,
  ifood,
  readCopy,
  store,
  tokenReply,
} from './access';
import { askIfood } from './api';
import { readTiedDishes, untie } from './catalog/ties';
import { catchUpAfterRestore } from './catch-up';
import { ordersPolling } from './polling';

const CALL_LIMIT_MS = 20_000;
const UNKNOWN_STORE =
  'Autorização concluída! Não foi possível identificar a loja automaticamente. Informe o Merchant ID manualmente.';

/**
 * `success` must be literally true, so a reply that says false doesn't count as a valid one, even
 * if the other fields are present.
 */
const userCodeReply = z.object({
  success: z.literal(true),
  userCode: z.string(),
  verificationUrl: z.string(),
  authorizationCodeVerifier: z.string(),
});

/**
 * The first step of a pairing. The owner types the user code into iFood's partner portal and gets an authorization
 * code, which `authenticate` needs.
 */
export async function generateUserCode(): Promise<{ userCode: string; verificationUrl: string }> {
  const answer = await centralServer.post('/api/ifood/user-code', {
    token: getServerToken(),
    timeoutMs: CALL_LIMIT_MS,
    reply: userCodeReply,
  });
  const { userCode, verificationUrl, authorizationCodeVerifier } = replyOrRefuse(
    answer,
    'Erro ao gerar User Code',
    'Erro ao gerar User Code via servidor',
  );
  // The verifier belongs to this user code and is needed when staff return with the authorization
  // code, so it is kept in the row's settings. Deleting and inserting together leaves one waiting
  // row, that of the latest code. A connected store's row has another status and stays.
  transaction(() => {
    db.delete(integrations).where(isWaitingForCode).run();
    db.insert(integrations)
      .values({
        provider: 'ifood',
        status: 'pending_auth',
        settings: JSON.stringify({ codeVerifier: authorizationCodeVerifier }),
      })
      .run();
  });
  return { userCode, verificationUrl };
}

const isWaitingForCode = and(eq(integrations.provider, 'ifood'), eq(integrations.status, 'pending_auth'));

/**
 * An empty object means that the store is connected. With `merchants` staff must pick one, and
 * with `pendingMerchant` they must type the id, because no store could be found.
 */
interface Pairing {
  merchants?: IFoodMerchant[];
  pendingMerchant?: true;
  message?: string;
}

/** Exchanges the authorization code for tokens. Returns the restaurant's stores if staff must choose one. */
export async function authenticate({ authorizationCode }: { authorizationCode: string }): Promise<Pairing> {
  const waiting = db.select().from(integrations).where(isWaitingForCode).get();
  if (!waiting) throw new Refusal('Sessão expirada. Gere um novo código de 9 dígitos.');
  const answer = await centralServer.post('/api/ifood/token', {
    body: {
      authorizationCode: String(authorizationCode ?? '').trim(),
      codeVerifier: ifood.getSettings(waiting).codeVerifier,
    },
    token: getServerToken(),
    timeoutMs: CALL_LIMIT_MS,
    reply: tokenReply,
  });
  // Throws if the exchange failed. Nothing has been changed by then, so the waiting row remains
  // and staff can try another code.
  const { accessToken, refreshToken, expiresIn } = replyOrRefuse(
    answer,
    'Erro na autenticação',
    'Erro na autenticação iFood',
  );
  // The tokens are saved before the store is known, because `selectMerchant` refuses to work
  // without a stored access token, and staff may make their choice much later.
  ifood.replace({
    status: 'pending_merchant',
    ...encryptTokens({ accessToken, refreshToken, expiresAt: expiryAfter(expiresIn) }),
  });

  // The token is asked first, which saves a request. A single store from either source is
  // connected at once.
  const namedMerchant = readMerchantFromToken(accessToken);
  const merchants = namedMerchant ? [namedMerchant] : await listMerchants();
  if (merchants.length > 1) return { merchants };
  if (!merchants[0]) return { pendingMerchant: true, message: UNKNOWN_STORE };
  selectMerchant({ merchantId: merchants[0].id });
  return {};
}

/**
 * Reads the store's id from the middle part of a JWT. A scope such as `abcdef-12345:order` yields
 * `abcdef-12345`, which has 12 characters and is kept; an entry of 10 characters or fewer isn't
 * taken for an id. Any other form of token gives undefined, and `authenticate` then lists the
 * stores.
 */
function readMerchantFromToken(accessToken: string): IFoodMerchant | undefined {
  const parts = accessToken.split('.');
  const claims = parts.length === 3 ? parseJson(Buffer.from(parts[1]!, 'base64').toString()) : undefined;
  if (!isRecord(claims) || !claims.merchant_scoped || !Array.isArray(claims.merchant_scope)) return undefined;
  const ids = claims.merchant_scope.map((scope) => String(scope).split(':')[0]!).filter((id) => id.length > 10);
  // Several scopes of one store repeat its id, so distinct ids are counted. If there are several
  // stores, the first is used and the log names them all.
  if (new Set(ids).size > 1)
    loggerService.warn('IFood', `JWT contém múltiplos merchants: ${[...new Set(ids)].join(', ')}`);
  return ids[0] ? { id: ids[0], name: '' } : undefined;
}

async function listMerchants(): Promise<IFoodMerchant[]> {
  try {
    const { ok, status, text } = await askIfood('/merchant/v1.0/merchants', { method: 'GET' });
    if (!ok) throw new Error(`HTTP ${status} ${text}`);
    return recordsOf(parseJson(text)).map(({ id, name, address }) => ({
      id: String(id),
      name: String(name ?? ''),
      ...(isRecord(address) && address.street ? { address: String(address.street) } : {}),
    }));
  } catch (error) {
    // A failure counts as "no stores found": the tokens are already saved, so staff can still
    // finish by typing the id.
    loggerService.error('IFood', 'As lojas do iFood não puderam ser listadas', error);
    return [];
  }
}

export function selectMerchant({ merchantId }: { merchantId: string }): void {
  const id = String(merchantId ?? '').trim();
  if (!id) throw new Refusal('Informe o Merchant ID');
  if (!getIntegration()?.accessToken) throw new Refusal('Sessão expirada. Gere um novo código de 9 dígitos.');
  // `prepareForStore` has to come before the update, because it compares the new id with the store
  // known so far. In one transaction, the dishes can't lose their ties without the new store being
  // saved.
  transaction(() => {
    prepareForStore(id);
    ifood.update({ merchantId: id, status: 'active', settings: ifood.lostSettings(id) });
  });
  loggerService.info('IFood', `Merchant ID selecionado: ${id}`);
  // Runs in the background, so connecting the store doesn't wait for the central server.
  void copySession();
  startServing();
}

/**
 * Expects to run inside the caller's transaction. Ties are removed on a definite false alone; if
 * it isn't known which store came before, they stay.
 */
function prepareForStore(merchantId: string): void {
  // If another store was connected before, remove its item ids from our dishes, because this store's items have other
  // ids.
  if (ifood.isSameStore(merchantId) === false) untie(readTiedDishes());
  welcomeStore(ifood, IFOOD, [merchantId]);
}

export function startServing(): void {
  addFormerPrices('ifood');
  void catchUpAfterRestore();
  // A pause set by staff is stored in the settings, so it also holds after a restart or a new
  // pairing.
  if (!ifood.getSettings().pollingPaused) ordersPolling.start();
}

/**
 * Removes the store's pairing from this computer. The copy at the central server is deleted as soon as the server can
 * be reached.
 */
export function disconnect(): void {
  ordersPolling.stop();
  // Both or neither: if the row went without the note, the next start would find the copy in the
  // cloud and connect the store again.
  transaction(() => {
    ifood.remove();
    cloudCopy.noteRemoval();
  });
  void cloudCopy.tryRemoval();
}

/** Connects the store again if the central server has its tokens, for example after a new installation. */
export async function lookForStore(): Promise<void> {
  if (ifood.isActive()) return;
  const copy = await readCopy();
  // The check for another computer comes first, because it also has to see an absent copy. If it
  // reports one, nothing may be restored.
  if (reportIfServedElsewhere(store, copy) || !copy) return;
  const known = getIntegration();
  const isCopyNewer = timeOf(copy.tokenExpiresAt) > timeOf(known?.tokenExpiresAt);
  // Tokens held here give way to those with a later expiry: with 12:00 here and 15:00 in the copy,
  // the copy wins; equal dates change nothing. A row without tokens, such as one waiting for a
  // code, always gives way.
  if (known?.accessToken && !isCopyNewer) return;
  restoreSession(copy);
}

/**
 * A missing or unreadable date becomes 0 and so counts as older than any real expiry. NaN would
 * make every comparison false.
 */
const timeOf = (date: string | null | undefined): number => Date.parse(date ?? '') || 0;

/**
 * Makes this computer fetch the store's orders instead of another computer. Renews the token, so that the other
 * computer's token no longer works.
 */
export async function takeOver(): Promise<void> {
  // Without an expiry date, `restoreSession` dates the token to this moment, which makes the
  // following `ensureValidToken` renew it.
  restoreSession({ ...(await readToTakeOver(store)), tokenExpiresAt: null });
  if (!(await ifood.ensureValidToken())) throw new Refusal('O iFood não respondeu. Tente de novo em instantes.');
  // The cloud still has the tokens from before the renewal, so this copy is awaited, unlike the
  // one in `selectMerchant`.
  await copySession();
}

export const watchForTakeOver = () => watchKeeper(store, ordersPolling, lookForStore);

function restoreSession(copy: CopiedSession): void {
  const expiresAt = copy.tokenExpiresAt ?? new Date().toISOString();
  const merchantId = copy.merchantId || null;
  // A copy marked active but without a store can't be served. It is restored as
  // `pending_merchant`, and staff then choose the store.
  const isActive = copy.status === 'active' && merchantId !== null;
  const tokens: Tokens = { accessToken: copy.accessToken, refreshToken: copy.refreshToken, expiresAt };
  // `autoConfirm` comes last so that this computer's own setting replaces the copied one.
  const settings = { ...readSettings(copy.settings), autoConfirm: readSetting('global_auto_confirm') };
  transaction(() => {
    if (merchantId) prepareForStore(merchantId);
    ifood.replace({ merchantId, status: isActive ? 'active' : 'pending_merchant', settings, ...encryptTokens(tokens) });
  });
  loggerService.info('IFood', `Sessão restaurada! MerchantId: ${merchantId}`);
  if (isActive) startServing();
}

function readSettings(copied: unknown): IntegrationSettings {
  // The copied settings may be JSON text or an object already; anything else counts as no
  // settings.
  const settings = typeof copied === 'string' ? parseJson(copied) : copied;
  return isRecord(settings) ? settings : {};
}
