import { PAYMENT_METHOD_OPTIONS } from '@shared/utils/payment-methods';
import { Banknote, CreditCard, QrCode } from 'lucide-react';

/** A method of a marketplace's own has none. */
export const PAYMENT_METHOD_ICONS = { cash: Banknote, pix: QrCode, credit: CreditCard, debit: CreditCard };

/** As a RadioGroup offers them. */
export const PAYMENT_METHODS = PAYMENT_METHOD_OPTIONS.map(({ code, label }) => ({
  value: code,
  label,
  icon: PAYMENT_METHOD_ICONS[code],
}));
