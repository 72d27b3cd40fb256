import { afterCommit, db, transaction } from '@main/db';
import { readSetting, writeSetting } from '@main/db/settings';
import { decrypt, encrypt } from '@main/utils/crypto';
import { integrations } from '@shared/db/schema';
import type { IntegrationSettings } from '@shared/schemas/integrations';
import type { Settings } from '@shared/settings';
import type { OrderStatus } from '@shared/types/values';
import { isRecord, parseJson } from '@shared/utils/json';
import { eq, sql } from 'drizzle-orm';

import { centralServer } from '../cloud/central-server';
import { loggerService } from '../logger.service';

export type IntegrationRecord = typeof integrations.$inferSelect;
export type Provider = IntegrationRecord['provider'];

type Fields = Partial<Omit<typeof integrations.$inferInsert, 'id' | 'provider' | 'settings'>> & {
  settings?: IntegrationSettings;
};

type FormerStore = Settings['marketplace_former_stores'][string];

/** Each in plain text; they are stored encrypted. */
export interface Tokens {
  accessToken: string;
  refreshToken?: string | null;
  expiresAt: string;
}

/** What came of asking for a new token. */
export type Renewal =
  | ({ kind: 'renewed' } & Tokens)
  /** For good: the store must be paired again. */
  | { kind: 'refused'; reason: string }
  | { kind: 'failed' };

interface Marketplace {
  provider: Provider;
  /** Undefined where this record holds nothing to renew with. */
  renew: (record: IntegrationRecord) => Promise<Renewal> | undefined;
  /** Something about the connection changed; it is told after the commit. */
  onChange: () => void;
  /** The marketplace no longer knows this store. */
  onRefused: (reason: string) => void;
  onRenewed?: () => void;
}

const RENEW_BEFORE_MS = 5 * 60_000;
/** A marketplace that refuses new tokens too isn't asked for one with every call. */
const DISTRUST_EVERY_MS = 5 * 60_000;

/** The restaurant's store at one marketplace: which it is, what may be done in its name, and how the two work together. */
export class Integration {
  private readonly marketplace: Marketplace;
  private renewal: Promise<string | null> | undefined;
  private trustedUntil = 0;
  /** Another of the restaurant's computers serves the store, until somebody here says that this one shall. */
  private servedElsewhere = false;

  constructor(marketplace: Marketplace) {
    this.marketplace = marketplace;
  }

  /** Beside a store that is paired, a new pairing may be waiting for its code. */
  get(): IntegrationRecord | undefined {
    return db
      .select()
      .from(integrations)
      .where(this.isOfMarketplace)
      .orderBy(sql`${integrations.accessToken} IS NULL`, integrations.id)
      .get();
  }

  /** One that can't be read counts as empty: the orders must still come in. */
  getSettings(record = this.get()): IntegrationSettings {
    const settings = parseJson(record?.settings);
    return isRecord(settings) ? settings : {};
  }

  get isElsewhere(): boolean {
    return this.servedElsewhere && !this.get()?.accessToken;
  }

  /** Answers whether that is news. */
  setServedElsewhere(isElsewhere: boolean): boolean {
    if (isElsewhere === this.servedElsewhere) return false;
    this.servedElsewhere = isElsewhere;
    this.marketplace.onChange();
    return isElsewhere;
  }

  /** Somebody disconnected the store: nobody there waits for it. One whose pairing was lost will be back. */
  isGivenUp(): boolean {
    return !this.get()?.accessToken && !this.formerStore?.isLost;
  }

  /** A step of an order whose store was given up: it is told if that one is paired again. */
  noteMissedStep(externalId: string, status: OrderStatus): void {
    const former = this.formerStore;
    if (former) this.formerStore = { ...former, missedSteps: [...former.missedSteps, { externalId, status }] };
  }

  get missedSteps(): FormerStore['missedSteps'] {
    return this.formerStore?.missedSteps ?? [];
  }

  /** How the restaurant and the same store worked together until their pairing was lost. Any other pairing is a new one. */
  lostSettings(...ids: (string | null | undefined)[]): IntegrationSettings | undefined {
    const former = this.formerStore;
    if (this.isActive() || !former?.isLost || !ids.includes(former.merchantId)) return undefined;
    return { ...former.settings, pollingPaused: false };
  }

  /** Whether it is the one with which the restaurant works, or did until now; undefined where there was none. */
  isSameStore(...ids: (string | null | undefined)[]): boolean | undefined {
    const known = this.get()?.merchantId ?? this.formerStore?.merchantId;
    return known ? ids.includes(known) : undefined;
  }

  isActive(record = this.get()): boolean {
    return record?.status === 'active' && Boolean(record.accessToken);
  }

  /** Takes the place of whatever was known of the store. */
  replace({ settings = {}, ...fields }: Fields): void {
    transaction(() => {
      // One that worked until now is given up for the new one.
      this.rememberFormerStore({ isLost: !this.isActive() });
      this.servedElsewhere = false;
      this.trustedUntil = 0;
      db.delete(integrations).where(this.isOfMarketplace).run();
      db.insert(integrations)
        .values({
          ...fields,
          provider: this.marketplace.provider,
          settings: JSON.stringify(settings),
          updatedAt: new Date().toISOString(),
        })
        .run();
      afterCommit(this.marketplace.onChange);
    });
  }

  /** Settings that aren't given stay. Answers whether there was anything to change. */
  update({ settings, ...fields }: Fields): boolean {
    return transaction(() => {
      const record = this.get();
      const former = this.formerStore;
      // Also while a new pairing waits for its code.
      if (!record?.merchantId && former && settings) {
        this.formerStore = { ...former, settings: { ...former.settings, ...settings } };
      }
      if (!record) return false;
      db.update(integrations)
        .set({
          ...fields,
          ...(settings && { settings: JSON.stringify({ ...this.getSettings(record), ...settings }) }),
          updatedAt: new Date().toISOString(),
        })
        .where(eq(integrations.id, record.id))
        .run();
      afterCommit(this.marketplace.onChange);
      return true;
    });
  }

  /** `isLost`: nobody here wanted it. */
  remove({ isLost = false } = {}): void {
    transaction(() => {
      this.rememberFormerStore({ isLost });
      db.delete(integrations).where(this.isOfMarketplace).run();
      afterCommit(this.marketplace.onChange);
    });
  }

  /** A backup of another computer was restored here: its tokens can't be read, and are that one's. */
  dropForeignTokens(): void {
    const { accessToken } = this.get() ?? {};
    if (accessToken && !decrypt(accessToken)) this.remove({ isLost: true });
  }

  /**
   * The access token, renewed if it is about to end; null when there is none that will do. Whoever needs it at the same
   * time waits for the same renewal.
   */
  async ensureValidToken(): Promise<string | null> {
    const record = this.get();
    if (!record?.accessToken) return null;
    if (this.renewal) return this.renewal;
    const renewal = endsSoon(record) ? this.marketplace.renew(record) : undefined;
    if (!renewal) return decrypt(record.accessToken) || null;
    this.renewal = this.applyRenewal(record, renewal).finally(() => (this.renewal = undefined));
    return this.renewal;
  }

  /** The marketplace doesn't take this token, whatever its date says: the next call asks for a new one. */
  distrust(accessToken: string): void {
    const stored = this.get()?.accessToken;
    if (!stored || decrypt(stored) !== accessToken || performance.now() < this.trustedUntil) return;
    this.trustedUntil = performance.now() + DISTRUST_EVERY_MS;
    this.update({ tokenExpiresAt: null });
  }

  private async applyRenewal(asked: IntegrationRecord, answer: Promise<Renewal>): Promise<string | null> {
    const renewal = await answer.catch((error: unknown): Renewal => {
      loggerService.warn('Marketplaces', 'O acesso à loja não pôde ser renovado', error);
      return { kind: 'failed' };
    });
    const stored = this.get();
    // Somebody paired the store anew meanwhile: what was asked with the old token says nothing of the new one.
    if (stored?.accessToken !== asked.accessToken) return decrypt(stored?.accessToken ?? '') || null;
    if (renewal.kind === 'refused') {
      this.remove({ isLost: true });
      this.marketplace.onRefused(renewal.reason);
    }
    // Until its last minute the old one still brings orders.
    if (renewal.kind === 'failed' && timeLeft(asked) > 0) return decrypt(asked.accessToken ?? '') || null;
    if (renewal.kind !== 'renewed') return null;
    const { refreshToken, ...renewed } = encryptTokens(renewal);
    this.update({ ...renewed, ...(refreshToken && { refreshToken }) });
    this.marketplace.onRenewed?.();
    return renewal.accessToken;
  }

  private rememberFormerStore({ isLost }: { isLost: boolean }): void {
    const record = this.get();
    const former = this.formerStore;
    if (record?.merchantId) {
      this.formerStore = { merchantId: record.merchantId, settings: this.getSettings(record), isLost, missedSteps: [] };
      // A new pairing that never came to a store brings none back.
    } else if (former) this.formerStore = { ...former, isLost: isLost && former.isLost };
  }

  private get formerStore(): FormerStore | undefined {
    return readSetting('marketplace_former_stores')[this.marketplace.provider];
  }

  private set formerStore(store: FormerStore) {
    const stores = readSetting('marketplace_former_stores');
    writeSetting('marketplace_former_stores', { ...stores, [this.marketplace.provider]: store });
  }

  private get isOfMarketplace() {
    return eq(integrations.provider, this.marketplace.provider);
  }
}

const endsSoon = (record: IntegrationRecord): boolean => timeLeft(record) < RENEW_BEFORE_MS;

const timeLeft = ({ tokenExpiresAt }: IntegrationRecord): number =>
  (tokenExpiresAt ? Date.parse(tokenExpiresAt) : 0) - centralServer.clock.now();

export const encryptTokens = ({ accessToken, refreshToken, expiresAt }: Tokens) => ({
  accessToken: encrypt(accessToken),
  refreshToken: refreshToken ? encrypt(refreshToken) : null,
  tokenExpiresAt: expiresAt,
});
