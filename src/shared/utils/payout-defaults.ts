/** What a payout setting is while nobody has typed another. */
export const PAYOUT_DEFAULTS = {
  payoutPlan: '4_weeks',
  commissionFeePercent: '12',
  onlinePaymentFeePercent: '3.2',
  anticipationDays: '1',
  anticipationFeePercent: '1.5',
} as const;
