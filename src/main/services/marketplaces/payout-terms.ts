import type { IntegrationSettings } from '@shared/schemas/integrations';
import { PAYOUT_DEFAULTS, payoutNumber } from '@shared/utils/payout-defaults';

import type { PayoutConfig } from '../finance/payouts';

/** Reads the marketplace's fees and payout plan from its settings, which store the numbers as texts. */
export const payoutTerms = (settings: IntegrationSettings): PayoutConfig => ({
  payoutPlan: settings.payoutPlan || PAYOUT_DEFAULTS.payoutPlan,
  commissionFeePercent: payoutNumber(settings, 'commissionFeePercent'),
  onlinePaymentFeePercent: payoutNumber(settings, 'onlinePaymentFeePercent'),
  anticipationEnabled: settings.anticipationEnabled === true,
  anticipationDays: payoutNumber(settings, 'anticipationDays'),
  anticipationFeePercent: payoutNumber(settings, 'anticipationFeePercent'),
});
