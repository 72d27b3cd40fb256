import type { CashMovement, Order } from '../types/records';

/** The payment methods that the cashier can choose, in the order of the buttons on the screen. */
export const PAYMENT_METHOD_OPTIONS = [
  { code: 'cash', label: 'Dinheiro' },
  { code: 'pix', label: 'Pix' },
  { code: 'credit', label: 'Crédito' },
  { code: 'debit', label: 'Débito' },
] as const;
export type PaymentMethodOption = (typeof PAYMENT_METHOD_OPTIONS)[number]['code'];

export const PAYMENT_METHOD_LABELS: Readonly<Record<string, string>> = {
  ...Object.fromEntries(PAYMENT_METHOD_OPTIONS.map(({ code, label }) => [code, label])),
  card_delivery: 'Cartão na Entrega',
  voucher: 'Voucher',
  ifood_online: 'iFood Online',
  ifood_voucher: 'iFood Voucher',
  dinheiro: 'Dinheiro',
  '99food_online': '99Food Online',
  'carteira (didi wallet)': 'Carteira (DiDi Wallet)',
  multiple: 'Múltiplos',
};

/**
 * Our codes for payment methods that marketplaces name in Portuguese. "cartão" may mean a credit or a debit card, and
 * counts as credit.
 */
const CODES = new Map<string | undefined, PaymentMethodOption>([
  ['dinheiro', 'cash'],
  ['pix', 'pix'],
  ['crédito', 'credit'],
  ['débito', 'debit'],
  ['cartão', 'credit'],
]);

/**
 * Returns our code for a payment method: "debit" for "débito visa". Unknown methods, and several joined by " + ", are
 * returned unchanged.
 */
export function paymentMethodCode(method: string): string {
  if (method.includes(' + ')) return method;
  return CODES.get(method.toLowerCase().split(' ')[0]) ?? method;
}

/** The name of a payment method for the screens. An unknown method is shown unchanged. */
export function paymentMethodLabel(method: string | null | undefined, none = 'PENDENTE'): string {
  if (!method) return none;
  const code = method.toLowerCase();
  return Object.hasOwn(PAYMENT_METHOD_LABELS, code) ? PAYMENT_METHOD_LABELS[code]! : method;
}

/** True if a movement changes the cash in the drawer. A movement without a payment method counts as cash. */
export const changesDrawer = ({ paymentMethod }: Pick<CashMovement, 'paymentMethod'>): boolean =>
  (paymentMethod || 'cash') === 'cash';

export const orderPaymentLabel = ({ paymentMethod, paymentStatus }: Payment, none?: string): string =>
  paymentMethodLabel(paymentMethod, paymentStatus === 'paid' ? 'Conta da mesa' : none);
type Payment = Pick<Order, 'paymentMethod' | 'paymentStatus'>;
