import type { IntegrationSettings } from '../schemas/integrations';

/**
 * Default settings for the money that a marketplace passes on to the restaurant: when it pays, and which fees it
 * deducts.
 */
export const PAYOUT_DEFAULTS = {
  payoutPlan: '4_weeks',
  commissionFeePercent: '12',
  onlinePaymentFeePercent: '3.2',
  anticipationDays: '1',
  anticipationFeePercent: '1.5',
} as const;

export type PayoutNumber = Exclude<keyof typeof PAYOUT_DEFAULTS, 'payoutPlan'>;

export function payoutNumber(settings: IntegrationSettings, key: PayoutNumber): number {
  const typed = Number.parseFloat(String(settings[key] ?? '').replace(',', '.'));
  if (Number.isNaN(typed)) return Number(PAYOUT_DEFAULTS[key]);
  return key === 'anticipationDays' ? Math.trunc(typed) : typed;
}
