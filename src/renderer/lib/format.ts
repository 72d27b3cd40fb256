import { parseUtc } from '@shared/utils/dates';
import { formatMoney, parseTypedMoney } from '@shared/utils/money';
import { dialledDigits } from '@shared/utils/search';

export { formatQuantity } from '@shared/utils/quantity';
export { orderPaymentLabel, PAYMENT_METHOD_LABELS, paymentMethodLabel } from '@shared/utils/payment-methods';

/** "R$ 1.234,50" */
export const formatCurrency = formatMoney;
/** Reads the typed digits as cents: "1290" is 12.9 reais. */
export const parseCurrencyInput = parseTypedMoney;

type StoredDate = string | number | Date | null | undefined;

/** Parses a stored date. A text without a time zone is read as UTC. Returns null if the date is missing or invalid. */
export function parseDbDate(value: StoredDate): Date | null {
  if (!value) return null;
  const date = typeof value === 'string' ? parseUtc(value) : new Date(value);
  return Number.isNaN(date.getTime()) ? null : date;
}

const inLocalTime = (options: Intl.DateTimeFormatOptions, none: string) => {
  const format = new Intl.DateTimeFormat('pt-BR', options);
  return (value: StoredDate): string => {
    const date = parseDbDate(value);
    return date ? format.format(date) : none;
  };
};

/** "18:30" */
export const formatTime = inLocalTime({ hour: '2-digit', minute: '2-digit' }, '--:--');
/** "25/12/2026" */
export const formatDate = inLocalTime({ day: '2-digit', month: '2-digit', year: 'numeric' }, '--/--/----');
/** "25/12" */
export const formatShortDate = inLocalTime({ day: '2-digit', month: '2-digit' }, '--/--');
/** "25/12/2026, 18:30" */
export const formatDateTime = inLocalTime(
  { day: '2-digit', month: '2-digit', year: 'numeric', hour: '2-digit', minute: '2-digit' },
  '--/--/----',
);

/** "(11) 98765-4321". Numbers that aren't Brazilian numbers with an area code are returned unchanged. */
export function formatPhone(phone: string | null | undefined): string {
  // Area codes don't begin with 0, so toll-free "0800" numbers stay unchanged.
  const parts = /^([1-9]\d)(\d{4,5})(\d{4})$/.exec(dialledDigits(phone ?? ''));
  return parts ? `(${parts[1]}) ${parts[2]}-${parts[3]}` : (phone ?? '');
}
