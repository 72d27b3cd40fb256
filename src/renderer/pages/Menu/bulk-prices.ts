import type { Product } from '@shared/types/records';
import { roundToCents } from '@shared/utils/money';

import type { QuickEdit } from './quick-edits';

export type SalesChannel = 'pdv' | 'ifood' | 'ninefood';

export const SALES_CHANNELS: SalesChannel[] = ['pdv', 'ifood', 'ninefood'];

export const CHANNEL_LABELS = {
  pdv: { source: 'PDV (Padrão Local / Balcão)', short: 'PDV', long: 'PDV (Padrão)' },
  ifood: { source: 'iFood (Integração)', short: 'iFood', long: 'iFood' },
  ninefood: { source: '99Food (Integração)', short: '99Food', long: '99Food' },
};

const PRICE_FIELDS = { pdv: 'price', ifood: 'ifoodPrice', ninefood: 'ninefoodPrice' } as const;

export interface PriceAdjustment {
  /** 'equalize' copies the source's price to the targets. 'adjust' also adds or subtracts `value`. */
  mode: 'adjust' | 'equalize';
  source: SalesChannel;
  targets: SalesChannel[];
  direction: 'increase' | 'decrease';
  format: 'percentage' | 'fixed';
  value: number | null;
}

export const FIRST_ADJUSTMENT: PriceAdjustment = {
  mode: 'adjust',
  source: 'pdv',
  targets: ['ifood', 'ninefood'],
  direction: 'increase',
  format: 'percentage',
  value: null,
};

type Prices = Pick<Product, 'price' | 'ifoodPrice' | 'ninefoodPrice'>;

/** The price of a product in a channel. If it has none for a marketplace, the counter's price applies. */
export const priceAt = (channel: SalesChannel, prices: Prices): number => prices[PRICE_FIELDS[channel]] ?? prices.price;

export function adjustPrice(base: number, { mode, direction, format, value }: PriceAdjustment): number {
  if (mode === 'equalize') return base;
  const change = format === 'percentage' ? (base * (value ?? 0)) / 100 : (value ?? 0);
  return Math.max(0, roundToCents(direction === 'increase' ? base + change : base - change));
}

/** Returns the edit that gives the product the same new price in all target channels. */
export function adjustProduct(prices: Prices, adjustment: PriceAdjustment): QuickEdit {
  const price = adjustPrice(priceAt(adjustment.source, prices), adjustment);
  return Object.fromEntries(adjustment.targets.map((channel) => [PRICE_FIELDS[channel], price]));
}

/**
 * Returns what a product costs in each channel before and after the adjustment. A new counter price also changes the
 * marketplaces where the product has no price of its own, even if they are no targets.
 */
export function simulate(prices: Prices, adjustment: PriceAdjustment) {
  const adjusted = { ...prices, ...adjustProduct(prices, adjustment) };
  return SALES_CHANNELS.map((channel) => {
    const before = priceAt(channel, prices);
    const after = priceAt(channel, adjusted);
    return { channel, before, after, isChanged: adjustment.targets.includes(channel) || after !== before };
  });
}

/**
 * The channels whose prices can be changed. When prices are only copied, the source channel is left out, because it
 * would be copied to itself.
 */
export const possibleTargets = ({ mode, source }: Pick<PriceAdjustment, 'mode' | 'source'>): SalesChannel[] =>
  SALES_CHANNELS.filter((channel) => mode === 'adjust' || channel !== source);

export function withMode(adjustment: PriceAdjustment, mode: PriceAdjustment['mode']): PriceAdjustment {
  const next = { ...adjustment, mode };
  const keepsTargets = mode === 'adjust' && adjustment.targets.length > 0;
  return keepsTargets ? next : { ...next, targets: possibleTargets(next) };
}

export function withSource(adjustment: PriceAdjustment, source: SalesChannel): PriceAdjustment {
  const next = { ...adjustment, source };
  return next.mode === 'adjust' ? next : { ...next, targets: possibleTargets(next) };
}
