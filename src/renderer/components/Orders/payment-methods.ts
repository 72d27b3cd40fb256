import { PAYMENT_METHOD_OPTIONS } from '@shared/utils/payment-methods';
import { Banknote, CreditCard, QrCode } from 'lucide-react';

/** The icons of our payment methods. The marketplaces' own methods have no icon. */
export const PAYMENT_METHOD_ICONS = { cash: Banknote, pix: QrCode, credit: CreditCard, debit: CreditCard };

export const PAYMENT_METHODS = PAYMENT_METHOD_OPTIONS.map(({ code, label }) => ({
  value: code,
  label,
  icon: PAYMENT_METHOD_ICONS[code],
}));
