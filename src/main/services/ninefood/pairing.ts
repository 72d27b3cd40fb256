import { db, transaction } from '@main/db';
import { readSetting, writeSetting } from '@main/db/settings';
import type { NineFoodBinding } from '@shared/channels/ninefood';
import { products } from '@shared/db/schema';
import { MENU_MATCH } from '@shared/types/values';
import { isRecord } from '@shared/utils/json';
import { z } from 'zod';

import { replyOrRefuse, centralServer } from '../cloud/central-server';
import { loggerService } from '../logger.service';
import { setFormerPricesToCurrent, addFormerPrices } from '../marketplaces/catalogue/former-prices';
import { NINEFOOD, NINEFOOD_ITEM } from '../marketplaces/catalogue/marketplaces';
import { getServerToken } from '../marketplaces/cloud-token';
import { listOf, text } from '../marketplaces/fields';
import { encryptTokens } from '../marketplaces/integration';
import { reportIfServedElsewhere, readToTakeOver, watchKeeper } from '../marketplaces/keeper';
import { welcomeStore } from '../marketplaces/welcome';
import { findQueuedMatch } from '../sync/queued-changes';
import { enqueueMenuMatch } from '../sync/sync-queue';
import { cloudCopy, type CopiedStore, ninefood, store, tokenReply } from './access';
import { uploadsUnderWay } from './catalog/processing';
import { ordersPolling } from './polling';

const CALL_LIMIT_MS = 20_000;
const NAMELESS = 'Loja 99Food';
const NOT_BOUND = 'Falha ao realizar vinculação direta na 99Food';
const REJECTED = 'Conexão rejeitada pelo servidor';

interface ShopIds {
  /** 99Food's own id of the store. */
  shopId?: string;
  /** The restaurant's own id for this store, which 99Food keeps in addition to its `shopId`. */
  appShopId?: string;
}

const ask = <Reply>(path: string, body: object, reply: z.ZodType<Reply>) =>
  centralServer.post(`/api/99food/${path}`, { body, token: getServerToken(), timeoutMs: CALL_LIMIT_MS, reply });

const urlReply = z.object({ success: z.literal(true), url: z.string().min(1) });

/** The first step of a pairing. Resolves to the URL of 99Food's page on which the owner lets ZarnFood use the store. */
export async function getBindUrl({ appShopId }: ShopIds = {}): Promise<{ url: string }> {
  // Delete the previously paired store's data from the central server before pairing. Afterwards, the removal would hit
  // the new store's data.
  await cloudCopy.tryRemoval();
  const answer = await ask('bind-url', { appShopId: appShopId || undefined }, urlReply);
  return { url: replyOrRefuse(answer, 'Erro ao obter URL de vinculação', 'Erro ao gerar link de vinculação').url };
}

const shops = listOf(z.object({ shopId: z.coerce.string(), name: text.transform((name) => name || NAMELESS) }));
const choice = z.object({
  requiresSelection: z.literal(true).optional().catch(undefined),
  /** Stores that are already linked to the restaurant's cloud account. */
  boundShops: shops.optional(),
  /** Stores that aren't linked to the restaurant's cloud account yet. */
  pendingShops: shops.optional(),
});

export async function connect({ shopId, appShopId }: ShopIds = {}): Promise<NineFoodBinding> {
  const answer = await ask('token', { appShopId, shopId, refresh: false }, tokenReply);
  if (answer.kind !== 'accepted' && isRecord(answer.answer)) {
    const { error = REJECTED } = answer;
    const { requiresSelection, boundShops, pendingShops } = choice.parse(answer.answer);
    if (pendingShops?.length) return { success: false, error, pendingShops };
    if (requiresSelection && boundShops) return { success: false, error, requiresSelection, boundShops };
  }
  return bind(replyOrRefuse(answer, REJECTED, 'Erro ao conectar com 99Food'), { shopId, appShopId });
}

const boundReply = tokenReply.extend({ authToken: text });

export async function bindDirect({ shopId, appShopId }: ShopIds): Promise<NineFoodBinding> {
  await cloudCopy.tryRemoval();
  const answer = await ask('bind-store', { shopId, appShopId }, boundReply);
  const reply = replyOrRefuse(answer, NOT_BOUND, NOT_BOUND);
  const { authToken } = reply;
  return authToken ? bind({ ...reply, authToken }, { shopId, appShopId }) : connect({ shopId, appShopId });
}

/** Saves the newly paired store in the database, and begins to fetch its orders. */
function bind(reply: z.output<typeof tokenReply>, asked: ShopIds): NineFoodBinding {
  const shopId = reply.shopId || asked.shopId;
  const appShopId = reply.appShopId || asked.appShopId;
  const shopName = reply.shopName || NAMELESS;
  const merchantId = shopId || appShopId || 'ninefood';
  replaceStore(reply, merchantId, { shopId, appShopId, shopName });
  return { success: true, connected: true, shopId: shopId ?? null, appShopId: appShopId ?? null, shopName };
}

function replaceStore(
  {
    authToken,
    tokenExpiresAt,
    expiresAt,
  }: Pick<z.output<typeof tokenReply>, 'authToken' | 'tokenExpiresAt' | 'expiresAt'>,
  merchantId: string | null,
  shop: ShopIds & { shopName?: string },
  status: 'active' | 'inactive' = 'active',
): void {
  const ids = [merchantId, shop.shopId, shop.appShopId];
  const lostSettings = ninefood.lostSettings(...ids);
  const isSameStore = ninefood.isSameStore(...ids);
  transaction(() => {
    noteStorePrices();
    if (isSameStore === false) forgetItemIds();
    welcomeStore(ninefood, NINEFOOD, ids);
    const stillHasOurMenu = lostSettings !== undefined;
    if (stillHasOurMenu) addFormerPrices('ninefood');
    else enqueueMenuMatch('ninefood', MENU_MATCH.keepsSetPrices);
    const { lastSyncAt, settings } = isSameStore ? uploadsUnderWay() : {};
    ninefood.replace({
      merchantId,
      status,
      lastSyncAt,
      settings: { ...lostSettings, ...settings, ...shop, syncPending: true },
      ...encryptTokens({ accessToken: authToken, expiresAt: expiresAt || tokenExpiresAt || '' }),
    });
  });
  void store.registerThisComputer();
  loggerService.info('99Food', `99Food conectado com sucesso para a loja: ${merchantId}`);
  ordersPolling.start();
}

/** Clears 99Food's ids of our dishes when another store is paired, because each store has its own ids. */
function forgetItemIds(): void {
  db.update(products).set({ ninefoodItem: null }).run();
  const others = readSetting('deleted_items').filter((item) => !item.startsWith(NINEFOOD_ITEM));
  writeSetting('deleted_items', others);
  writeSetting('former_99food_items', {});
}

function noteStorePrices(): void {
  if (ninefood.isActive() && !findQueuedMatch('ninefood')) setFormerPricesToCurrent(NINEFOOD);
}

/** Disconnects the store. Its data at the central server is deleted as soon as the server can be reached. */
export function disconnect(): void {
  ordersPolling.stop();
  if (!ninefood.get()) return;
  transaction(() => {
    noteStorePrices();
    ninefood.remove();
    cloudCopy.noteRemoval();
  });
  void cloudCopy.tryRemoval();
}

export const watchForTakeOver = () => watchKeeper(store, ordersPolling, lookForStore);

/**
 * Connects this computer to the 99Food store using the tokens saved on the central server. If another computer serves
 * the store, only notifies staff.
 */
export async function lookForStore(): Promise<void> {
  if (ninefood.isActive()) return;
  const copy = await store.readCopy();
  if (!reportIfServedElsewhere(store, copy) && copy) pairFromCopy(copy);
}

/** Takes over the store from another computer: from now on, this one gets the orders. */
export async function takeOver(): Promise<void> {
  if (!ninefood.isActive()) pairFromCopy(await readToTakeOver(store));
  await store.registerThisComputer();
}

function pairFromCopy(copy: CopiedStore): void {
  const { appShopId, shopId, status } = copy;
  // The central server needs this id to renew the store's token. It accepts the `shopId` if there is no `appShopId`.
  const merchantId = appShopId || shopId || null;
  replaceStore(
    copy,
    merchantId,
    { shopId: shopId ?? undefined },
    !status || status === 'active' ? 'active' : 'inactive',
  );
}
