import type { PayoutSettings } from '@shared/channels/ifood';
import { PAYOUT_DEFAULTS } from '@shared/utils/payout-defaults';

import type { PayoutConfig } from '../finance/payouts';

/** The terms as their settings tab keeps them, as numbers. What was emptied there counts as its default. */
export function payoutTerms(settings: PayoutSettings): PayoutConfig {
  const number = (key: keyof typeof PAYOUT_DEFAULTS): number => {
    const typed = Number.parseFloat(String(settings[key] || '').replace(',', '.'));
    return Number.isNaN(typed) ? Number(PAYOUT_DEFAULTS[key]) : typed;
  };
  return {
    payoutPlan: settings.payoutPlan || PAYOUT_DEFAULTS.payoutPlan,
    commissionFeePercent: number('commissionFeePercent'),
    onlinePaymentFeePercent: number('onlinePaymentFeePercent'),
    anticipationEnabled: settings.anticipationEnabled === true,
    anticipationDays: Math.trunc(number('anticipationDays')),
    anticipationFeePercent: number('anticipationFeePercent'),
  };
}
