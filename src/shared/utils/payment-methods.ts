import type { CashMovement, Order } from '../types/records';

/** What the cashier may choose; the order is the screen's. */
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

/** How marketplaces name what is paid at the door; a card is a card to the drawer. */
const CODES = new Map<string | undefined, PaymentMethodOption>([
  ['dinheiro', 'cash'],
  ['pix', 'pix'],
  ['crédito', 'credit'],
  ['débito', 'debit'],
  ['cartão', 'credit'],
]);

/** "cash" for "dinheiro", "debit" for "débito visa". A method in other words, or of two, stays as it came. */
export function paymentMethodCode(method: string): string {
  if (method.includes(' + ')) return method;
  return CODES.get(method.toLowerCase().split(' ')[0]) ?? method;
}

/** Marketplaces store a text of their own instead of a code: it is shown as it came. */
export function paymentMethodLabel(method: string | null | undefined, none = 'PENDENTE'): string {
  if (!method) return none;
  const code = method.toLowerCase();
  return Object.hasOwn(PAYMENT_METHOD_LABELS, code) ? PAYMENT_METHOD_LABELS[code]! : method;
}

/** A movement without a method is of the drawer. A refund that goes back as it was paid, by card or by iFood, isn't. */
export const isOfDrawer = ({ paymentMethod }: Pick<CashMovement, 'paymentMethod'>): boolean =>
  (paymentMethod || 'cash') === 'cash';

/** What guests paid by item stands with their payments: the table's order has no method of its own. */
export const orderPaymentLabel = ({ paymentMethod, paymentStatus }: Payment, none?: string): string =>
  paymentMethodLabel(paymentMethod, paymentStatus === 'paid' ? 'Conta da mesa' : none);
type Payment = Pick<Order, 'paymentMethod' | 'paymentStatus'>;
