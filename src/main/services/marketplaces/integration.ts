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

/** The store's tokens in plain text. In the database they are encrypted. */
export interface Tokens {
  accessToken: string;
  refreshToken?: string | null;
  expiresAt: string;
}

export type Renewal =
  | ({ kind: 'renewed' } & Tokens)
  /** The marketplace no longer accepts the pairing: the store must be paired again. */
  | { kind: 'refused'; reason: string }
  | { kind: 'failed' };

interface Marketplace {
  provider: Provider;
  /** Requests a new token. Returns undefined if the marketplace requires a refresh token, but none is stored. */
  renew: (record: IntegrationRecord) => Promise<Renewal> | undefined;
  onChange: () => void;
  /** Called when the marketplace has refused to renew the token. The store is already disconnected then. */
  onRefused: (reason: string) => void;
  onRenewed?: () => void;
}

const RENEW_BEFORE_MS = 5 * 60_000;
/** A refused token is renewed only once in this time. Otherwise, each refused request would renew the token. */
const RENEW_REFUSED_EVERY_MS = 5 * 60_000;

/** The restaurant's store at one marketplace: its id, its tokens and its settings. */
export class Integration {
  private readonly marketplace: Marketplace;
  private renewal: Promise<string | null> | undefined;
  private trustedUntil = 0;
  /** True while another of the restaurant's computers fetches the store's orders instead of this one. */
  private servedElsewhere = false;

  constructor(marketplace: Marketplace) {
    this.marketplace = marketplace;
  }

  get(): IntegrationRecord | undefined {
    return db
      .select()
      .from(integrations)
      .where(this.isOfMarketplace)
      .orderBy(sql`${integrations.accessToken} IS NULL`, integrations.id)
      .get();
  }

  /** Settings that can't be parsed count as empty, because orders must still come in. */
  getSettings(record = this.get()): IntegrationSettings {
    const settings = parseJson(record?.settings);
    return isRecord(settings) ? settings : {};
  }

  get isElsewhere(): boolean {
    return this.servedElsewhere && !this.get()?.accessToken;
  }

  /** Returns true only if another computer has just taken over the store, so that staff are notified once. */
  setServedElsewhere(isElsewhere: boolean): boolean {
    if (isElsewhere === this.servedElsewhere) return false;
    this.servedElsewhere = isElsewhere;
    this.marketplace.onChange();
    return isElsewhere;
  }

  /** True if staff have disconnected the store, or have never connected one. False if the connection was lost. */
  isGivenUp(): boolean {
    return !this.get()?.accessToken && !this.formerStore?.isLost;
  }

  /** Notes an order's new status while the store is disconnected. It is sent if staff pair the same store again. */
  noteMissedStep(externalId: string, status: OrderStatus): void {
    const former = this.formerStore;
    if (former) this.formerStore = { ...former, missedSteps: [...former.missedSteps, { externalId, status }] };
  }

  get missedSteps(): FormerStore['missedSteps'] {
    return this.formerStore?.missedSteps ?? [];
  }

  lostSettings(...ids: (string | null | undefined)[]): IntegrationSettings | undefined {
    const former = this.formerStore;
    if (this.isActive() || !former?.isLost || !ids.includes(former.merchantId)) return undefined;
    return { ...former.settings, pollingPaused: false };
  }

  /** The connected store, or the one that was disconnected last. */
  get latestStore(): Pick<FormerStore, 'lastSyncAt' | 'settings'> | undefined {
    const record = this.get();
    return record ? { lastSyncAt: record.lastSyncAt, settings: this.getSettings(record) } : this.formerStore;
  }

  isSameStore(...ids: (string | null | undefined)[]): boolean | undefined {
    const known = this.get()?.merchantId ?? this.formerStore?.merchantId;
    return known ? ids.includes(known) : undefined;
  }

  isActive(record = this.get()): boolean {
    return record?.status === 'active' && Boolean(record.accessToken);
  }

  replace({ settings = {}, ...fields }: Fields): void {
    transaction(() => {
      // If the old store's pairing is still active, staff are replacing it on purpose, so it isn't marked as lost.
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

  update({ settings, ...fields }: Fields): boolean {
    return transaction(() => {
      const record = this.get();
      const former = this.formerStore;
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

  /**
   * Disconnects the store. Pass `isLost` if staff haven't asked for this: the store then gets its settings back when it
   * is connected again.
   */
  remove({ isLost = false } = {}): void {
    transaction(() => {
      this.rememberFormerStore({ isLost });
      db.delete(integrations).where(this.isOfMarketplace).run();
      afterCommit(this.marketplace.onChange);
    });
  }

  /**
   * Disconnects the store if this computer can't decrypt its tokens, because they came with a backup from another
   * computer.
   */
  dropForeignTokens(): void {
    const { accessToken } = this.get() ?? {};
    if (accessToken && !decrypt(accessToken)) this.remove({ isLost: true });
  }

  /** Returns the access token, renewed if it expires soon. Null if there is no valid one. */
  async ensureValidToken(): Promise<string | null> {
    const record = this.get();
    if (!record?.accessToken) return null;
    if (this.renewal) return this.renewal;
    const renewal = endsSoon(record) ? this.marketplace.renew(record) : undefined;
    if (!renewal) return decrypt(record.accessToken) || null;
    this.renewal = this.applyRenewal(record, renewal).finally(() => (this.renewal = undefined));
    return this.renewal;
  }

  markAsExpired(accessToken: string): void {
    const stored = this.get()?.accessToken;
    if (!stored || decrypt(stored) !== accessToken || performance.now() < this.trustedUntil) return;
    this.trustedUntil = performance.now() + RENEW_REFUSED_EVERY_MS;
    this.update({ tokenExpiresAt: null });
  }

  private async applyRenewal(asked: IntegrationRecord, answer: Promise<Renewal>): Promise<string | null> {
    const renewal = await answer.catch((error: unknown): Renewal => {
      loggerService.warn('Marketplaces', 'O acesso à loja não pôde ser renovado', error);
      return { kind: 'failed' };
    });
    const stored = this.get();
    // If the store was paired again during the request, the response is outdated, and the new token is returned.
    if (stored?.accessToken !== asked.accessToken) return decrypt(stored?.accessToken ?? '') || null;
    if (renewal.kind === 'refused') {
      this.remove({ isLost: true });
      this.marketplace.onRefused(renewal.reason);
    }
    // The renewal failed, but the marketplace hasn't refused it, so keep using the old token until it expires.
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
      const { merchantId, lastSyncAt } = record;
      this.formerStore = { merchantId, lastSyncAt, settings: this.getSettings(record), isLost, missedSteps: [] };
    } else if (former) {
      this.formerStore = { ...former, isLost: isLost && former.isLost };
    }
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
