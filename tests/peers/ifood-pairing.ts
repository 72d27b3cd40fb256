import { randomUUID } from 'node:crypto';

import type { Answer } from './stand-in';

export interface IfoodTokens {
  accessToken: string;
  refreshToken: string;
  /** How long the access token is valid, in seconds. */
  expiresIn: number;
}

/**
 * Stands in for iFood's authorization. The owner allows the access in iFood's portal, and the central server exchanges
 * codes for tokens.
 */
export class IfoodPairing {
  /** If true, an access token contains the ids of its stores. Otherwise the hub has to request the list. */
  tokensNameStores = true;
  tokensLastSeconds = 6 * 60 * 60;

  /**
   * The open pairings by user code: the verifier, which the hub must send back, and the code that the portal gives the
   * owner.
   */
  private readonly requests = new Map<string, { verifier: string; authorizationCode: string }>();
  private readonly accessTokens = new Map<string, number>();
  private readonly refreshTokens = new Set<string>();

  private readonly merchantIds: string[];
  private readonly portal: () => string;

  constructor(merchantIds: string[], portal: () => string) {
    this.merchantIds = merchantIds;
    this.portal = portal;
  }

  requestUserCode(): { userCode: string; verificationUrl: string; authorizationCodeVerifier: string } {
    const userCode = randomUUID().slice(4, 13).toUpperCase();
    const authorizationCodeVerifier = randomUUID();
    const authorizationCode = `AUT-${randomUUID().slice(0, 8)}`;
    this.requests.set(userCode, { verifier: authorizationCodeVerifier, authorizationCode });
    return { userCode, verificationUrl: `${this.portal()}?c=${userCode}`, authorizationCodeVerifier };
  }

  /** Does what the owner does in the portal. Returns the authorization code, which is then typed into the hub. */
  authorise(userCode: string): string | undefined {
    return this.requests.get(userCode)?.authorizationCode;
  }

  /** Exchanges the two codes for tokens, only once. Returns undefined if they don't belong together. */
  exchange(authorizationCode: unknown, verifier: unknown): IfoodTokens | undefined {
    const request = [...this.requests].find(
      ([, known]) => known.authorizationCode === authorizationCode && known.verifier === verifier,
    );
    return request && this.requests.delete(request[0]) ? this.grant() : undefined;
  }

  /** Exchanges a refresh token for new tokens. Each refresh token works only once. */
  refresh(refreshToken: unknown): IfoodTokens | undefined {
    return this.refreshTokens.delete(String(refreshToken)) ? this.grant() : undefined;
  }

  /** Returns valid tokens without the steps of a pairing. */
  grant(): IfoodTokens {
    const scope = this.merchantIds.flatMap((id) => [`${id}:order`, `${id}:catalog`]);
    const claims = this.tokensNameStores
      ? { merchant_scoped: true, merchant_scope: scope }
      : { merchant_scoped: false };
    const parts = [{ alg: 'none' }, { ...claims, jti: randomUUID() }, 'assinatura'];
    const accessToken = parts.map((part) => Buffer.from(JSON.stringify(part)).toString('base64url')).join('.');
    const refreshToken = randomUUID();
    this.accessTokens.set(accessToken, Date.now() + this.tokensLastSeconds * 1000);
    this.refreshTokens.add(refreshToken);
    return { accessToken, refreshToken, expiresIn: this.tokensLastSeconds };
  }

  accepts(authorization: string | undefined): boolean {
    return (this.accessTokens.get(authorization?.replace('Bearer ', '') ?? '') ?? 0) > Date.now();
  }

  expireAccessTokens(): void {
    this.accessTokens.clear();
  }

  /** Ends all access, as if the owner had withdrawn the permission in iFood's portal. */
  revoke(): void {
    this.accessTokens.clear();
    this.refreshTokens.clear();
  }
}

type Account = { ifoodSession?: Record<string, unknown> };
type RelayRoute = (body: Record<string, unknown>, account: Account | undefined, method: string) => Answer;

/**
 * The central server's routes for iFood's tokens. The hub requests its tokens from the central server, which alone has
 * the client secret for iFood, and which keeps a copy of each restaurant's tokens.
 */
export function ifoodRelay(pairing: IfoodPairing): Record<string, RelayRoute> {
  const signedIn =
    (answer: (body: Record<string, unknown>, account: Account, method: string) => object | undefined): RelayRoute =>
    (body, account, method) => {
      if (!account) return { status: 401, body: { error: 'Sessão expirada' } };
      const reply = answer(body, account, method);
      return reply
        ? { status: 200, body: { success: true, ...reply } }
        : { status: 401, body: { error: 'O iFood recusou a autorização' } };
    };
  return {
    '/api/ifood/user-code': signedIn(() => pairing.requestUserCode()),
    '/api/ifood/token': signedIn(({ authorizationCode, codeVerifier }) =>
      pairing.exchange(authorizationCode, codeVerifier),
    ),
    '/api/ifood/refresh': signedIn(({ refreshToken }) => pairing.refresh(refreshToken)),
    '/api/ifood/merchant-tokens': signedIn((body, account, method) => {
      if (method === 'PUT') account.ifoodSession = body;
      if (method === 'DELETE') delete account.ifoodSession;
      return { found: account.ifoodSession !== undefined, ...account.ifoodSession };
    }),
  };
}
