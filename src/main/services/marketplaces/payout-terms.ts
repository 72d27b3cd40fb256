import type { IntegrationSettings } from '@shared/schemas/integrations';
import { PAYOUT_DEFAULTS, payoutNumber } from '@shared/utils/payout-defaults';

import type { PayoutConfig } from '../finance/payouts';

/** Reads the fees and the payout dates from the marketplace's settings, which store the numbers as texts. */
export const payoutTerms = (settings: IntegrationSettings): PayoutConfig => ({
  payoutPlan: settings.payoutPlan || PAYOUT_DEFAULTS.payoutPlan,
  commissionFeePercent: payoutNumber(settings, 'commissionFeePercent'),
  onlinePaymentFeePercent: payoutNumber(settings, 'onlinePaymentFeePercent'),
  anticipationEnabled: settings.anticipationEnabled === true,
  anticipationDays: payoutNumber(settings, 'anticipationDays'),
  anticipationFeePercent: payoutNumber(settings, 'anticipationFeePercent'),
});
