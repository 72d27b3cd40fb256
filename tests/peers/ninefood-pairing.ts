import { randomUUID } from 'node:crypto';

import type { NinefoodOrders } from './ninefood-orders';
import type { Answer } from './stand-in';

interface Shop {
  /** 99Food's own id of the store. */
  shopId: string;
  appShopId: string;
  name: string;
}

/**
 * Stands in for 99Food's authorization: the owner allows the access on a page, and the central server then gets tokens.
 */
export class NinefoodPairing {
  readonly shops: Shop[];
  tokensLastSeconds = 6 * 60 * 60;

  private isAuthorised = false;
  private readonly tokens = new Map<string, { end: number; merchantId: string }>();
  readonly page: () => string;

  constructor(stores: number, page: () => string) {
    this.page = page;
    this.shops = Array.from({ length: stores }, (_, index) => ({
      shopId: `576460752303423${5001 + index}`,
      appShopId: `cantina-${index + 1}`,
      name: `Cantina da Benta ${index + 1}`,
    }));
  }

  /** The owner allows the access to the stores. */
  authorise(): void {
    this.isAuthorised = true;
  }

  /** The owner withdraws the permission. All tokens become invalid. */
  revoke(): void {
    this.isAuthorised = false;
    this.tokens.clear();
  }

  /**
   * Creates a token, or returns undefined without the owner's permission. The token can only be renewed with the same
   * `merchantId`.
   */
  grant(merchantId = this.shops[0]!.shopId): { authToken: string; tokenExpiresAt: string } | undefined {
    if (!this.isAuthorised) return undefined;
    const authToken = randomUUID();
    const end = Date.now() + this.tokensLastSeconds * 1000;
    this.tokens.set(authToken, { end, merchantId });
    return { authToken, tokenExpiresAt: new Date(end).toISOString() };
  }

  accepts(token: unknown): boolean {
    return (this.tokens.get(String(token))?.end ?? 0) > Date.now();
  }

  merchantOf = (token: unknown): string | undefined => this.tokens.get(String(token))?.merchantId;

  /** True if a token was ever created for this `merchantId`. */
  hasGranted = (merchantId: unknown): boolean =>
    [...this.tokens.values()].some((token) => token.merchantId === merchantId);
}

interface Account {
  /** 99Food's id of the account's store, as the central server remembers it for a new installation of ZarnFood. */
  ninefoodShop?: string;
  /** Identifies the computer that fetches the store's orders. */
  ninefoodKeeper?: unknown;
}
type RelayRoute = (body: Record<string, unknown>, account: Account | undefined, method: string) => Answer;

const accept = (reply: object = {}): Answer => ({ status: 200, body: { success: true, ...reply } });
const refuse = (status: number, reply: object): Answer => ({ status, body: { success: false, ...reply } });

/**
 * The central server's routes for 99Food. That server fetches the tokens, and stores 99Food's events until the hub has
 * acknowledged them.
 */
export function ninefoodRelay({ pairing, orders }: { pairing: NinefoodPairing; orders: NinefoodOrders }) {
  const signedIn =
    (answer: (body: Record<string, unknown>, account: Account, method: string) => Answer): RelayRoute =>
    (body, account, method) =>
      account ? answer(body, account, method) : refuse(401, { error: 'Sessão expirada' });

  /**
   * Answers with a new token for the store. `merchantId` is the id under which the token is created: 99Food's id of the
   * store for a new pairing, and the restaurant's own id in later requests.
   */
  function tokenFor(account: Account, shop: Shop | undefined, merchantId = shop?.shopId): Answer {
    const token = shop && pairing.grant(merchantId);
    if (!token) return refuse(500, { errno: 10102, error: 'A loja não está autorizada na 99Food' });
    account.ninefoodShop = shop.shopId;
    const { appShopId, name } = shop;
    return accept({ ...token, shopId: BigInt(shop.shopId), appShopId, shopName: name, status: 'active' });
  }
  const find = (id: unknown) => pairing.shops.find(({ shopId, appShopId }) => [shopId, appShopId].includes(String(id)));

  return {
    '/api/99food/bind-url': signedIn(() => accept({ url: pairing.page() })),
    '/api/99food/token': signedIn(({ shopId, appShopId, refresh }, account) => {
      if (refresh) {
        const isKnown = account.ninefoodShop && pairing.hasGranted(appShopId);
        return tokenFor(account, isKnown ? find(appShopId) : undefined, String(appShopId));
      }
      const shops = pairing.shops.map((shop) => ({ ...shop, shopId: BigInt(shop.shopId) }));
      if (!shopId && shops.length > 1) return accept({ requiresSelection: true, boundShops: shops });
      return tokenFor(account, shopId ? find(shopId) : pairing.shops[0]);
    }),
    '/api/99food/bind-store': signedIn(({ shopId }, account) => tokenFor(account, find(shopId))),
    '/api/99food/merchant-tokens': signedIn(({ keeper }, account, method) => {
      if (method === 'DELETE') delete account.ninefoodShop;
      if (method === 'PUT') account.ninefoodKeeper = keeper;
      if (!account.ninefoodShop) return accept({ found: false });
      const shop = find(account.ninefoodShop);
      const answer = tokenFor(account, shop, shop?.appShopId);
      return { ...answer, body: { ...(answer.body as object), found: true, keeper: account.ninefoodKeeper } };
    }),
    '/api/99food/events': signedIn(() => orders.readQueue()),
    '/api/99food/events/ack': signedIn(({ eventIds }) => orders.acknowledge(eventIds as string[])),
  } satisfies Record<string, RelayRoute>;
}
